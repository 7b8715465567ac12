/** Android's camera has its own decoder. */
export async function prepareDecoder(): Promise<void> {}
