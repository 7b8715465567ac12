/** Only a browser loses it. */
export const useKeptFocus = (): void => undefined
