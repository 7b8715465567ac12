import { fadesOf, offsetToShow } from './pill-scroll'

const row = { offset: 100, barWidth: 300, contentWidth: 800 }

test.each([
  { why: 'in full view', pill: { x: 150, width: 80 }, to: null },
  { why: 'cut off at the right', pill: { x: 350, width: 100 }, to: 170 },
  { why: 'cut off at the left', pill: { x: 110, width: 80 }, to: 90 },
  { why: 'the first', pill: { x: 12, width: 80 }, to: 0 },
  { why: 'the last', pill: { x: 700, width: 95 }, to: 500 },
  { why: 'not placed yet', pill: undefined, to: null },
])('a pressed pill comes into view: $why', ({ pill, to }) => {
  expect(offsetToShow(pill, row)).toBe(to)
})

test.each([
  { why: 'at the start', change: { offset: 0 }, left: false, right: true },
  { why: 'in the middle', change: {}, left: true, right: true },
  { why: 'at the end', change: { offset: 500 }, left: true, right: false },
  { why: 'all fits', change: { offset: 0, contentWidth: 305 }, left: false, right: false },
])('edges fade where there is more: $why', ({ change, left, right }) => {
  expect(fadesOf({ ...row, ...change })).toEqual({ left, right })
})
