import { format } from 'date-fns/format'
import { parse } from 'date-fns/parse'

const DAYS = ['yyyy-MM-dd', 'dd-MM-yyyy', 'dd-MM-yy', 'yyyyMMdd', 'ddMMyyyy']
const MONTHS = ['yyyy-MM', 'MM-yyyy', 'MM-yy']

/** Short years are those of this century. */
const CENTURY = new Date(2050, 0)

/** A day or a month as people and packages write it, as it is stored: "2026-12-31", "2026-12". Null when it is none. */
export function readExpiry(typed: string): string | null {
  const text = typed.replace(/[/.]/g, '-')
  for (const pattern of [...DAYS, ...MONTHS]) {
    const date = parse(text, pattern, CENTURY)
    if (date.getFullYear() >= 2000 && date.getFullYear() < 2100)
      return format(date, DAYS.includes(pattern) ? 'yyyy-MM-dd' : 'yyyy-MM')
  }
  return null
}
