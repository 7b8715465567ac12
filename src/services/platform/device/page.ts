/** False when that would mend nothing: only a browser fetches the app's files one by one. */
export const loadPageAnewFor = (_error: Error): boolean => false
