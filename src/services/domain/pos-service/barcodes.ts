/** Capital letters and digits only: what a scanner types, and hardly anybody who looks for an item. */
export const validateBarcode = (code: unknown): boolean =>
  typeof code === 'string' && /^[A-Z\d]+$/.test(code.trim())
