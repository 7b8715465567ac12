/*
 * Checks the day rule in both directions: which business day a moment falls in, and which two
 * moments bound that day. The rules come from toDayRule, so its fallbacks for missing or
 * unreadable settings are covered too.
 */
import { boundsOf, businessDayOf, toDayRule } from './business-day'

test.each([
  {
    why: 'the night belongs to the day before',
    rule: toDayRule('Africa/Dar_es_Salaam', '04:00'),
    at: '2025-12-16T23:30:00.000Z',
    day: '2025-12-16',
    start: '2025-12-16T01:00:00.000Z',
    end: '2025-12-17T00:59:59.999Z',
  },
  {
    why: 'without settings a day is one of UTC',
    rule: toDayRule(null, null),
    at: '2025-12-16T23:30:00.000Z',
    day: '2025-12-16',
    start: '2025-12-16T00:00:00.000Z',
    end: '2025-12-16T23:59:59.999Z',
  },
  {
    why: 'settings that cannot be read count as none',
    rule: toDayRule('Nowhere/Atlantis', '25:00'),
    at: '2025-12-17T00:00:00.000Z',
    day: '2025-12-17',
    start: '2025-12-17T00:00:00.000Z',
    end: '2025-12-17T23:59:59.999Z',
  },
  {
    why: 'the clocks go forward in the night before the day starts',
    rule: toDayRule('Europe/Berlin', '04:00'),
    at: '2026-03-29T12:00:00.000Z',
    day: '2026-03-29',
    start: '2026-03-29T02:00:00.000Z',
    end: '2026-03-30T01:59:59.999Z',
  },
  {
    why: 'the clocks go forward after the day has started',
    rule: toDayRule('America/New_York', '00:30'),
    at: '2026-03-08T12:00:00.000Z',
    day: '2026-03-08',
    start: '2026-03-08T05:30:00.000Z',
    end: '2026-03-09T05:29:59.999Z',
  },
])('$why', ({ rule, at, day, start, end }) => {
  // Example: 23:30Z is 02:30 on the 17th in Dar es Salaam. Less the cutoff of four hours, that is
  // 22:30 on the 16th.
  expect(businessDayOf(Date.parse(at), rule)).toBe(day)
  // The end is inclusive. In New York it falls at 01:29:59.999 local time, because the day keeps
  // 24 hours although the clocks moved.
  expect(boundsOf(day, rule)).toEqual({ start, end })
})
