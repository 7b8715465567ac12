/** Only a browser loses the focus. */
export const useKeptFocus = (): void => undefined
