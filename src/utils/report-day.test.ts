import { getBusinessDayMoment } from './report-day'

test.each([
  { cutoff: '04:00', time: '02:30', day: 16 },
  { cutoff: '04:00', time: '04:00', day: 17 },
  { cutoff: null, time: '00:00', day: 17 },
  { cutoff: '25:00', time: '02:30', day: 17 },
  { cutoff: '4:00', time: '02:30', day: 17 },
])('with the cut-off $cutoff, $time belongs to day $day', ({ cutoff, time, day }) =>
  expect(getBusinessDayMoment(new Date(`2025-12-17T${time}:00`), cutoff).getDate()).toBe(day),
)
