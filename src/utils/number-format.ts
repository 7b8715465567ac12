const formats = new Map<string, Intl.NumberFormat>()

/** In the device's locale by default. Reused, since making a format takes far longer than using it. */
export function numberFormat(options: Intl.NumberFormatOptions = {}, locale?: string): Intl.NumberFormat {
  const key = JSON.stringify([locale, options])
  const cached = formats.get(key)
  if (cached) return cached
  const made = new Intl.NumberFormat(locale, options)
  formats.set(key, made)
  return made
}

/** 0.1 and 0.2 add up to a little more than 0.3, which must not show. */
export const formatCount = (count: number): string => String(Number(count.toFixed(5)))
