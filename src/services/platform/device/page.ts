/** Reloading helps only in a browser, which loads the app's files one by one. */
export const loadPageAnewFor = (_error: Error): boolean => false
