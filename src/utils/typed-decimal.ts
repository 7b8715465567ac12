/** Leaves what `parseAmount` reads of a typed text: digits, points and commas. */
export const keepNumeric = (typed: string): string => typed.replace(/[^\d.,]/g, '')

/** The same, but a second point is refused: the field keeps what it `held`. */
export function keepDecimal(typed: string, held: string): string {
  const kept = keepNumeric(typed)
  return kept.indexOf('.') === kept.lastIndexOf('.') ? kept : held
}
