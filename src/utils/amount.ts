const WITH_THOUSANDS = /^[1-9]\d{0,2}([,\s])\d{3}(\1\d{3})*(\.\d*)?$/
const PLAIN = /^(\d+[.,]?\d*|[.,]\d+)$/

/**
 * Reads a typed number; null when it is none. "." is the decimal point. A comma before groups of three digits
 * separates thousands, as the register itself writes them ("1,500"), and so does a blank; any other single comma is a
 * decimal comma ("7,5", "0,125").
 */
export function parseAmount(typed: string): number | null {
  const text = typed.trim()
  const digits = text.replace(/^-/, '')
  let plain: string
  if (WITH_THOUSANDS.test(digits)) plain = text.replace(/[,\s]/g, '')
  else if (PLAIN.test(digits)) plain = text.replace(',', '.')
  else return null
  const amount = Number(plain)
  return Number.isFinite(amount) ? amount : null
}

/**
 * Somebody who types 25.000 means 25,000 or has made a slip, since nobody adds a last 0 to thousandths. Returns how
 * to write what was meant.
 */
export function findMoneyDoubt(typed: string): string | null {
  const [, thousands, rest] = /^([1-9]\d{0,2})\.(\d\d0)$/.exec(typed.trim()) ?? []
  return thousands ? `Write ${thousands},${rest} or ${Number(typed)}` : null
}
