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
