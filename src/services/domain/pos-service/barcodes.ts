/** Capital letters and digits only: what a scanner types, and hardly anybody who looks for an item. */
export const validateBarcode = (code: unknown): boolean =>
  typeof code === 'string' && /^[A-Z\d]+$/.test(code.trim())

/** EAN-13, UPC-A and EAN-8. */
const GROUPINGS = [/^(\d{3})(\d{4})(\d{5})(\d)$/, /^(\d)(\d{5})(\d{5})(\d)$/, /^(\d{4})(\d{4})$/]

/** The retail codes in groups with hyphens, any other only trimmed. */
export function formatBarcode(code?: string | null): string {
  const trimmed = code?.trim() ?? ''
  const groups = GROUPINGS.map((grouping) => grouping.exec(trimmed)).find(Boolean)
  return groups ? groups.slice(1).join('-') : trimmed
}

/** A code is stored as it was read, or formatted: it depends on the form that took it. */
export const storedFormsOf = (code: string): [string, string] => [code, formatBarcode(code)]
