import { addDays } from 'date-fns/addDays'
import { endOfMonth } from 'date-fns/endOfMonth'
import { endOfYear } from 'date-fns/endOfYear'
import { format } from 'date-fns/format'
import { parseISO } from 'date-fns/parseISO'
import { startOfMonth } from 'date-fns/startOfMonth'
import { startOfYear } from 'date-fns/startOfYear'
import { subDays } from 'date-fns/subDays'
import { subMonths } from 'date-fns/subMonths'
import { subYears } from 'date-fns/subYears'

import { backendNow } from '@/services/platform/backend-clock'
import type { ReportPreset } from '@/types/report'

export const REPORT_PRESETS: readonly { value: ReportPreset; label: string }[] = [
  { value: 'today', label: 'Today' },
  { value: 'yesterday', label: 'Yesterday' },
  { value: '7d', label: 'Last 7 Days' },
  { value: 'last-month', label: 'Last Month' },
  { value: '3m', label: 'Last 3 Months' },
  { value: 'this-year', label: 'This Year' },
  { value: 'last-year', label: 'Last Year' },
]

const daysOfPreset: Record<ReportPreset, (now: Date) => [first: Date, last: Date]> = {
  today: (now) => [now, now],
  yesterday: (now) => [subDays(now, 1), subDays(now, 1)],
  '7d': (now) => [subDays(now, 6), now],
  'last-month': (now) => [startOfMonth(subMonths(now, 1)), endOfMonth(subMonths(now, 1))],
  '3m': (now) => [addDays(subMonths(now, 3), 1), now],
  'this-year': (now) => [startOfYear(now), now],
  'last-year': (now) => [startOfYear(subYears(now, 1)), endOfYear(subYears(now, 1))],
}

/** "YYYY-MM-DD" of this device's calendar. */
export const toDayText = (time: Date): string => format(time, 'yyyy-MM-dd')

interface DayRange {
  startDate: string
  endDate: string
}

/** Nothing for "custom", whose days come from the calendar. */
export function resolvePresetRange(preset: ReportPreset, now?: Date): DayRange
export function resolvePresetRange(preset: string, now?: Date): DayRange | undefined
export function resolvePresetRange(preset: string, now = backendNow()): DayRange | undefined {
  if (!Object.hasOwn(daysOfPreset, preset)) return undefined
  const [first, last] = daysOfPreset[preset as ReportPreset](now)
  return { startDate: toDayText(first), endDate: toDayText(last) }
}

/** "Dec 05, 2025", or "Nov 28 - Dec 05, 2025 (08:00 - 20:00)". The days are "YYYY-MM-DD". */
export function buildRangeTitle(
  startDay: string,
  endDay: string,
  isAllDay: boolean,
  startTime?: string,
  endTime?: string,
): string {
  const last = format(parseISO(endDay), 'MMM dd, yyyy')
  const days = startDay === endDay ? last : `${format(parseISO(startDay), 'MMM dd')} - ${last}`
  return !isAllDay && startTime && endTime ? `${days} (${startTime} - ${endTime})` : days
}
