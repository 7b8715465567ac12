import { type PickedDays, withTappedDay } from './draft'

test.each([
  { why: 'a later day ends the range', taps: ['05', '08'], days: { start: '05', end: '08' } },
  { why: 'the same day twice is a range of one day', taps: ['05', '05'], days: { start: '05', end: '05' } },
  { why: 'an earlier day moves the start', taps: ['10', '05'], days: { start: '05' } },
  { why: 'a whole range starts anew', taps: ['10', '05', '08', '20'], days: { start: '20' } },
])('$why', ({ taps, days }) => {
  expect(taps.reduce<PickedDays>(withTappedDay, {})).toEqual(days)
})
