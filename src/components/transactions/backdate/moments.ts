import { format } from 'date-fns/format'
import { isValid } from 'date-fns/isValid'
import { parse } from 'date-fns/parse'
import { set } from 'date-fns/set'

import { backendNow } from '@/services/platform/backend-clock'

export type MomentPart = 'date' | 'time'

export interface Bounds {
  minDate?: Date
  maxDate?: Date
}

export const longDate = (date: Date): string => format(date, 'EEEE, MMMM d, yyyy')

const inFull = (date: Date) => format(date, 'MMMM d, yyyy, hh:mm a')

/** Why a sale cannot be moved there. */
export function findRefusal(moment: Date, { minDate, maxDate }: Bounds, now = backendNow()): string | null {
  if (moment > now) return 'The date and time cannot be later than now.'
  if (maxDate && moment > maxDate) return `The date cannot be later than ${inFull(maxDate)}.`
  if (minDate && moment < minDate) return `The date cannot be earlier than ${inFull(minDate)}.`
  return null
}

/** The selection with the day, or the hour and minute, of `picked`. */
export const withPart = (selection: Date, part: MomentPart, picked: Date): Date =>
  set(
    selection,
    part === 'date'
      ? { year: picked.getFullYear(), month: picked.getMonth(), date: picked.getDate() }
      : { hours: picked.getHours(), minutes: picked.getMinutes() },
  )

export const TYPED_PATTERNS = { date: 'yyyy-MM-dd', time: 'HH:mm' }

/** Null for what is no day of the calendar, or no time of the clock. */
export function withTypedPart(selection: Date, part: MomentPart, text: string): Date | null {
  const typed = parse(text.trim(), TYPED_PATTERNS[part], selection)
  return isValid(typed) ? withPart(selection, part, typed) : null
}
