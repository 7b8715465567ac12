/** The end of a payment's reference: the beginning is the same for hours. */
export const receiptNumberOf = (reference: string): string => reference.slice(-8).toUpperCase()
