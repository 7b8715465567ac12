import { endOfDay } from 'date-fns/endOfDay'
import { format } from 'date-fns/format'
import { isSameDay } from 'date-fns/isSameDay'
import { parseISO } from 'date-fns/parseISO'
import { set } from 'date-fns/set'
import { subDays } from 'date-fns/subDays'

import { backendNow } from '@/services/platform/backend-clock'
import type { CustomReportSelection, ReportAudience, ReportFilter, ReportPreset } from '@/types/report'
import { getBusinessDayBounds, getLocationReportConfig, type ReportSettings } from '@/utils/report-day'

import { buildRangeTitle, REPORT_PRESETS, resolvePresetRange } from './presets'

const parseDay = (text: string): Date => (/^\d{4}-\d\d-\d\d$/.test(text) ? parseISO(text) : new Date(NaN))

function atTime(day: Date, time: string, seconds: number): Date {
  const [hours = NaN, minutes = NaN] = time.split(':').map(Number)
  return set(day, { hours, minutes, seconds })
}

/** Null when a day or a time cannot be read, or when the range starts after its end. */
export function filterFromSelection(selection: CustomReportSelection): ReportFilter | null {
  const { isAllDay, startTime, endTime, deviceFilter, salesScopeType, salesScopeId, salesScopeLabel } =
    selection
  const [first, last] = [parseDay(selection.startDate), parseDay(selection.endDate)]
  const hasTimes = !isAllDay && startTime && endTime
  const startDate = hasTimes ? atTime(first, startTime, 0) : first
  const endDate = hasTimes ? atTime(last, endTime, 59) : endOfDay(last)
  // An invalid date is neither before nor after any other.
  if (!(startDate <= endDate)) return null
  return {
    value: selection.title || 'Custom Range',
    startDate,
    endDate,
    isAllDay,
    ...(!isAllDay && { startTime, endTime }),
    deviceFilter,
    salesScopeType,
    salesScopeId,
    salesScopeLabel,
  }
}

/** All day, all devices, all sales. A report opens with that of "today". */
export function filterFromPreset(preset: ReportPreset, now = backendNow()): ReportFilter {
  const { startDate, endDate } = resolvePresetRange(preset, now)
  return {
    value: REPORT_PRESETS.find(({ value }) => value === preset)!.label,
    startDate: parseDay(startDate),
    endDate: endOfDay(parseDay(endDate)),
    isAllDay: true,
    deviceFilter: 'all',
    salesScopeType: 'all',
  }
}

/** A tablet keeps its reports open overnight, and "Today" must not go on meaning yesterday. */
export function withCurrentDays(filter: ReportFilter, now: Date): ReportFilter {
  const preset = REPORT_PRESETS.find(({ label }) => label === filter.value)
  if (!preset) return filter
  const { startDate, endDate } = filterFromPreset(preset.value, now)
  return isSameDay(endDate, filter.endDate) ? filter : { ...filter, startDate, endDate }
}

/** Explains a title such as "Dec 21 - Dec 27, 2026 (18:00 - 23:00)", which reads as if only the evenings counted. */
export function hoursNoteOf({ isAllDay, startDate, endDate }: ReportFilter): string | null {
  if (isAllDay || isSameDay(startDate, endDate)) return null
  const [from, to] = [startDate, endDate].map((time) => format(time, 'MMM dd, HH:mm'))
  return `All sales from ${from} to ${to} count, at any hour of the days between.`
}

// The date-time-filter route hands a range back as text

export type FilterHandOver = {
  [Name in 'startDate' | 'endDate' | 'isAllDay' | 'startTime' | 'endTime' | 'deviceFilter']?: string
}

export function filterFromHandOver(params: FilterHandOver): ReportFilter | null {
  const { startDate = '', endDate = '', startTime, endTime } = params
  const isAllDay = params.isAllDay !== 'false'
  const deviceFilter = params.deviceFilter === 'thisDevice' ? 'thisDevice' : 'all'
  const range = { startDate, endDate, isAllDay, startTime, endTime }
  const filter = filterFromSelection({ ...range, deviceFilter, salesScopeType: 'all' })
  return filter && { ...filter, value: buildRangeTitle(startDate, endDate, isAllDay, startTime, endTime) }
}

// What expenses are compared with

export type BusinessDays = Pick<ReportAudience, 'cutoff' | 'timezone'>

/** A location has "UTC" until somebody chooses a zone: its days are then counted in the device's. */
export function businessDaysOf(location?: ReportSettings | null): BusinessDays {
  const { cutoff, timezone } = getLocationReportConfig(location)
  return {
    cutoff,
    timezone: timezone === 'UTC' ? Intl.DateTimeFormat().resolvedOptions().timeZone : timezone,
  }
}

export interface ComparisonWindow {
  rawStart: Date
  rawEnd: Date
}

/** The seven business days from 13 to 7 days ago, whatever the filter. */
export const calculatePreviousPeriodDates = (
  { cutoff, timezone }: BusinessDays,
  now: Date,
): ComparisonWindow => ({
  rawStart: getBusinessDayBounds(subDays(now, 13), cutoff, timezone).start,
  rawEnd: getBusinessDayBounds(subDays(now, 7), cutoff, timezone).end,
})
