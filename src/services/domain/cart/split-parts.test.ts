import { equalParts, partsByAmount, withPaidPart } from './split-parts'

test.each([
  { total: 100, count: 3, parts: [33.33, 33.33, 33.34] },
  { total: 8.2, count: 2, parts: [4.1, 4.1] },
  { total: 1234.56, count: 7, parts: [176.36, 176.36, 176.36, 176.36, 176.36, 176.36, 176.4] },
  { total: 0.05, count: 10, parts: [0, 0, 0, 0, 0, 0, 0, 0, 0, 0.05] },
  { total: 10.005, count: 2.7, parts: [5, 5.01] },
  { total: 50, count: 1, parts: [25, 25] },
  { total: 50, count: undefined, parts: [25, 25] },
  { total: 50, count: 15, parts: Array.from({ length: 10 }, () => 5) },
])('$total in $count equal parts', ({ total, count, parts }) => {
  expect(equalParts(total, count)).toEqual(parts)
})

test.each([
  { total: 100, first: 30, parts: [30, 70] },
  { total: 8.2, first: 4.1, parts: [4.1, 4.1] },
  { total: 100, first: 99.999, parts: [100] },
  { total: 100, first: 150, parts: [100] },
  { total: 100, first: 0, parts: [100] },
  { total: 100, first: -5, parts: [100] },
])('$first first of $total', ({ total, first, parts }) => {
  expect(partsByAmount(total, first)).toEqual(parts)
})

test.each([
  { parts: [33.33, 33.33, 33.34], index: 0, paid: 33, after: [33, 33.33, 33.67] },
  { parts: [33, 33, 34.5], index: 2, paid: 34, after: [33, 33, 34] },
  { parts: [500, 1500], index: 1, paid: 500, after: [500, 500, 1000] },
])('$paid for part $index of $parts', ({ parts, index, paid, after }) => {
  expect(withPaidPart(parts, index, paid)).toEqual(after)
})
