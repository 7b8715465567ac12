/** SQLite has 1 for true. */
export const isTrue = (stored: unknown): boolean => stored === true || stored === 1
