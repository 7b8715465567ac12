/** Removes everything but what `parseAmount` reads: digits, points and commas. */
export const keepNumeric = (typed: string): string => typed.replace(/[^\d.,]/g, '')

/** The same, but a second point is refused. The field then stays as it was `before`. */
export function keepDecimal(typed: string, before: string): string {
  const numeric = keepNumeric(typed)
  return numeric.indexOf('.') === numeric.lastIndexOf('.') ? numeric : before
}
