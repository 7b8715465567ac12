/** When a location's business day begins, and in which time zone. */
export interface DayRule {
  timezone: string
  cutoff: string
}

const DAY_MS = 86_400_000

/** Reads a stored rule. An unknown zone counts as UTC, an invalid cut-off as midnight. */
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

/** What a clock in the zone shows, as if it were UTC. */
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

/** The business day ("YYYY-MM-DD") of a time. */
export const businessDayOf = (now: number, rule: DayRule) =>
  new Date(wallTime(now, rule.timezone) - cutoffMs(rule)).toISOString().slice(0, 10)

/** The first and last moment of a business day. It always lasts 24 hours, as in the register's reports. */
export function boundsOf(day: string, rule: DayRule): { start: string; end: string } {
  const wanted = Date.parse(day) + cutoffMs(rule)
  let start = wanted
  // The second round corrects the offset, if the clock changes between the two.
  for (const _round of [1, 2]) start = wanted - (wallTime(start, rule.timezone) - start)
  return { start: new Date(start).toISOString(), end: new Date(start + DAY_MS - 1).toISOString() }
}
