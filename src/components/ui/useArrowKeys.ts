/** For browsers. Android moves the focus itself. */
export const useArrowKeys = (): void => undefined
