/*
 * Checks how successive taps build a range, and when an end time before the start time is refused.
 */
import { FIRST_DRAFT, type PickedDays, readDraft, withTappedDay } from './draft'

test.each([
  { why: 'a later day ends the range', taps: ['05', '08'], days: { start: '05', end: '08' } },
  { why: 'the same day twice is a range of one day', taps: ['05', '05'], days: { start: '05', end: '05' } },
  { why: 'an earlier day moves the start', taps: ['10', '05'], days: { start: '05' } },
  { why: 'a whole range starts anew', taps: ['10', '05', '08', '20'], days: { start: '20' } },
])('$why', ({ taps, days }) => {
  // Short texts are enough for days, as the code only compares them. In the last case 05 moves the
  // start, 08 closes the range and 20 begins another.
  expect(taps.reduce<PickedDays>(withTappedDay, {})).toEqual(days)
})

test.each([
  { why: 'an evening of one day', endsAt: 23, days: { start: '2026-03-05' }, isRefused: false },
  { why: 'a night given as one day', endsAt: 2, days: { start: '2026-03-05' }, isRefused: true },
  { why: 'a night', endsAt: 2, days: { start: '2026-03-05', end: '2026-03-06' }, isRefused: false },
])('$why: refused is $isRefused', ({ endsAt, days, isRefused }) => {
  // An end at 2 becomes 02:00, which sorts before 18:00 and is refused only if the range is a
  // single day.
  const times = { start: { hours: 18, minutes: 0 }, end: { hours: endsAt, minutes: 0 } }
  const draft = { ...FIRST_DRAFT, preset: 'custom', isAllDay: false, days, ...times } as const
  const options = { all: [], teamMember: [], category: [], department: [] }
  const { selection, objection } = readDraft(draft, options, Date.parse('2026-03-07'))
  // The two must go together: a refused draft has an objection and no selection.
  expect([!selection, Boolean(objection)]).toEqual([isRefused, isRefused])
})
