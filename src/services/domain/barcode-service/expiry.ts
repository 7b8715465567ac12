import { format } from 'date-fns/format'

/** An EAN-13 or GTIN-14, told by its check digit. */
function isArticleNumber(code: string): boolean {
  if (!/^\d{13,14}$/.test(code)) return false
  const weighted = [...code].reverse().map((digit, place) => Number(digit) * (place % 2 === 0 ? 1 : 3))
  return weighted.reduce((sum, value) => sum + value) % 10 === 0
}

/** Characters 8 to 13 as YYMMDD, if they name a day after today. A day past its month's end carries over. */
export function parseExpiryFromBarcode(code: string, now: Date): string | undefined {
  const digits = /^.{7}(\d\d)(\d\d)(\d\d)/.exec(code)
  // An article's number holds no date, although about one in a hundred reads like one.
  if (!digits || isArticleNumber(code)) return undefined
  const [year, month, day] = digits.slice(1).map(Number) as [number, number, number]
  if (month < 1 || month > 12 || day < 1 || day > 31) return undefined
  const date = new Date(year + (year < 50 ? 2000 : 1900), month - 1, day)
  return date > now ? format(date, 'yyyy-MM-dd') : undefined
}
