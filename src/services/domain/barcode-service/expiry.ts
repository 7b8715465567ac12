import { format } from 'date-fns/format'

/** Characters 8 to 13 as YYMMDD, if they name a day after today. A day past its month's end carries over. */
export function parseExpiryFromBarcode(code: string, now: Date): string | undefined {
  const digits = /^.{7}(\d\d)(\d\d)(\d\d)/.exec(code)
  if (!digits) return undefined
  const [year, month, day] = digits.slice(1).map(Number) as [number, number, number]
  if (month < 1 || month > 12 || day < 1 || day > 31) return undefined
  const date = new Date(year + (year < 50 ? 2000 : 1900), month - 1, day)
  return date > now ? format(date, 'yyyy-MM-dd') : undefined
}
