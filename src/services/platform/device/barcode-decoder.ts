/** Android's camera brings its own decoder. */
export async function prepareDecoder(): Promise<void> {}
