/** Without the blanks and kinds of accents by which names differ that look the same. */
export const tidyName = (name: string): string => name.normalize('NFC').replace(/\s+/g, ' ').trim()
