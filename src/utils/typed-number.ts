/**
 * The number that a text begins with, or null while there is none or its decimals are still to come. The keypads
 * of many countries write decimals with a comma.
 */
export function readTypedNumber(text: string): number | null {
  const typed = text.replace(',', '.')
  const number = typed.endsWith('.') ? NaN : parseFloat(typed)
  return number >= 0 ? number : null
}
