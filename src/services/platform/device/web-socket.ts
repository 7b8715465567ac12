/** The runtime brings its own. */
export const webSocket = undefined
