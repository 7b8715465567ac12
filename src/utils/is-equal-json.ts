type Fields = Record<string, unknown>

/** Whether two values read from JSON say the same, fields in the same order. */
export function isEqualJson(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false
  const fields = Object.keys(a)
  const others = Object.keys(b)
  return (
    fields.length === others.length &&
    fields.every(
      (field, index) => field === others[index] && isEqualJson((a as Fields)[field], (b as Fields)[field]),
    )
  )
}
