const formats = new Map<string, Intl.NumberFormat>()

/** In the device's locale unless one is given. Kept, because making a format costs far more than using it. */
export function numberFormat(options: Intl.NumberFormatOptions = {}, locale?: string): Intl.NumberFormat {
  const key = JSON.stringify([locale, options])
  const known = formats.get(key)
  if (known) return known
  const made = new Intl.NumberFormat(locale, options)
  formats.set(key, made)
  return made
}

/** Fractions of a quantity add up with residues: 0.1 and 0.2 must read 0.3. */
export const formatCount = (count: number): string => String(Number(count.toFixed(5)))
