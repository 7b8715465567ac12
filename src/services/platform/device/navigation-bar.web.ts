/** A browser has no such bar. */
export const lightenNavigationBar = (): void => undefined
