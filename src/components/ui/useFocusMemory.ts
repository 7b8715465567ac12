/** Only a browser loses the focus. */
export const useFocusMemory = (): void => undefined
