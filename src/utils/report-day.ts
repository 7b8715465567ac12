import { tzOffset } from '@date-fns/tz'
import { addDays } from 'date-fns/addDays'
import { addMinutes } from 'date-fns/addMinutes'
import { startOfDay } from 'date-fns/startOfDay'
import { millisecondsInDay, millisecondsInMinute } from 'date-fns/constants'

import type { Location } from '@/types/location'

// A shop that is open past midnight begins its business day at a cut-off, "HH:MM".

export interface BusinessDayBounds {
  start: Date
  /** The last millisecond. */
  end: Date
}

export type ReportSettings = Partial<Pick<Location, 'report_day_cutoff' | 'report_timezone'>>

/** Midnight when it cannot be read. */
function parseCutoffMinutes(cutoff?: string | null): number {
  const [, hours = 0, minutes = 0] = /^([01]\d|2[0-3]):([0-5]\d)$/.exec(cutoff?.trim() ?? '') ?? []
  return Number(hours) * 60 + Number(minutes)
}

/** An unknown zone counts as UTC. */
const getTimezoneOffsetMs = (zone: string, instant: number): number =>
  (tzOffset(zone, new Date(instant)) || 0) * millisecondsInMinute

/** `wall` is what the zone's clock shows, as if in UTC. A time skipped in spring becomes one after the change. */
function zonedDateTimeToUtc(wall: number, zone: string): number {
  const candidate = wall - getTimezoneOffsetMs(zone, wall)
  return wall - getTimezoneOffsetMs(zone, candidate)
}

/** Always 24 hours, also when the clocks change within them. */
function getBusinessDayUtcBounds(time: number, cutoffMs: number, zone: string): BusinessDayBounds {
  const wallAt = (instant: number) => instant + getTimezoneOffsetMs(zone, instant)
  const isBeforeCutoff = wallAt(time) % millisecondsInDay < cutoffMs
  const wall = wallAt(isBeforeCutoff ? time - millisecondsInDay : time)
  const start = zonedDateTimeToUtc(wall - (wall % millisecondsInDay) + cutoffMs, zone)
  return { start: new Date(start), end: new Date(start + millisecondsInDay - 1) }
}

/** The business day of a time. Without a zone, by this device's calendar. */
export function getBusinessDayBounds(
  time: Date,
  cutoff?: string | null,
  timezone?: string | null,
): BusinessDayBounds {
  const minutes = parseCutoffMinutes(cutoff)
  if (timezone) {
    return getBusinessDayUtcBounds(time.getTime(), minutes * millisecondsInMinute, timezone.trim() || 'UTC')
  }
  const start = addMinutes(startOfDay(getBusinessDayMoment(time, cutoff)), minutes)
  return { start, end: new Date(addDays(start, 1).getTime() - 1) }
}

/** A time that has the date and weekday of the business day on this device. */
export function getBusinessDayMoment(time: Date, cutoff?: string | null): Date {
  const moment = new Date(time)
  moment.setMinutes(moment.getMinutes() - parseCutoffMinutes(cutoff))
  return moment
}

export const getLocationReportConfig = (location?: ReportSettings | null) => ({
  cutoff: location?.report_day_cutoff || '00:00',
  timezone: location?.report_timezone || 'UTC',
})
