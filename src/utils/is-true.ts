/** SQLite keeps true as 1. */
export const isTrue = (stored: unknown): boolean => stored === true || stored === 1
