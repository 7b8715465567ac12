import { getBusinessDayBounds, getBusinessDayMoment } from './report-day'

test.each([
  { cutoff: '04:00', time: '02:30', day: 16 },
  { cutoff: '04:00', time: '04:00', day: 17 },
  { cutoff: null, time: '00:00', day: 17 },
  { cutoff: '25:00', time: '02:30', day: 17 },
  { cutoff: '4:00', time: '02:30', day: 17 },
])('with the cut-off $cutoff, $time belongs to day $day', ({ cutoff, time, day }) =>
  expect(getBusinessDayMoment(new Date(`2025-12-17T${time}:00`), cutoff).getDate()).toBe(day),
)

test.each([
  ['before the cut-off', '2025-12-16T23:30Z', ' 04:00 ', 'Africa/Dar_es_Salaam', '2025-12-16T01:00Z'],
  ['at the cut-off', '2025-12-17T01:00Z', '04:00', 'Africa/Dar_es_Salaam', '2025-12-17T01:00Z'],
  ['west of Greenwich', '2025-12-17T03:00Z', '00:00', 'America/New_York', '2025-12-16T05:00Z'],
  ['a day of 23 hours', '2025-03-30T12:00Z', '00:00', 'Europe/Berlin', '2025-03-29T23:00Z'],
  ['a cut-off that the clock skips', '2025-03-30T12:00Z', '02:30', 'Europe/Berlin', '2025-03-30T01:30Z'],
  ['an unknown zone', '2025-12-17T02:00Z', '4:00', 'Mars/Base', '2025-12-17T00:00Z'],
  ['a blank zone', '2025-12-17T02:00Z', '04:00', ' ', '2025-12-16T04:00Z'],
  ["no zone: this device's", '2025-12-17T02:00', '04:00', '', '2025-12-16T04:00'],
])('bounds of a business day: %s', (_, time, cutoff, zone, start) =>
  expect(getBusinessDayBounds(new Date(time), cutoff, zone)).toEqual({
    start: new Date(start),
    end: new Date(Date.parse(start) + 86_399_999),
  }),
)
