/** When a location's day begins, and where. */
export interface DayRule {
  timezone: string
  cutoff: string
}

const DAY_MS = 86_400_000

/** A rule as it is stored: a zone that is not known counts as UTC, a cut-off that is no time of day as midnight. */
export function toDayRule(timezone: string | null, cutoff: string | null): DayRule {
  const [zone = '', time = ''] = [timezone?.trim(), cutoff?.trim()]
  const isTime = /^([01]\d|2[0-3]):[0-5]\d$/.test(time)
  return { timezone: isZone(zone) ? zone : 'UTC', cutoff: isTime ? time : '00:00' }
}

function isZone(name: string): boolean {
  try {
    return Boolean(name && new Intl.DateTimeFormat('en', { timeZone: name }))
  } catch {
    return false
  }
}

/** What the clocks of the zone show, as if it were UTC. */
function wallTime(at: number, timeZone: string): number {
  const parts = new Intl.DateTimeFormat('en', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
    second: 'numeric',
  }).formatToParts(at)
  const [year = 0, month = 1, day, hour, minute, second] = (
    ['year', 'month', 'day', 'hour', 'minute', 'second'] as const
  ).map((type) => Number(parts.find((part) => part.type === type)?.value))
  return Date.UTC(year, month - 1, day, hour, minute, second)
}

const cutoffMs = ({ cutoff }: DayRule) => Date.parse(`1970-01-01T${cutoff}:00Z`)

/** The business day ("YYYY-MM-DD") that holds a time. */
export const businessDayOf = (now: number, rule: DayRule) =>
  new Date(wallTime(now, rule.timezone) - cutoffMs(rule)).toISOString().slice(0, 10)

/** First and last instant of a business day. It always lasts 24 hours, as on the register's own reports. */
export function boundsOf(day: string, rule: DayRule): { start: string; end: string } {
  const wanted = Date.parse(day) + cutoffMs(rule)
  let start = wanted
  // The second round finds the offset of the start itself, when it changes close by.
  for (const _round of [1, 2]) start = wanted - (wallTime(start, rule.timezone) - start)
  return { start: new Date(start).toISOString(), end: new Date(start + DAY_MS - 1).toISOString() }
}
