import { parseAmount } from './amount'

test.each([
  ['1,500', 1500],
  ['1,234,567.89', 1234567.89],
  ['7,5', 7.5],
  ['12,50', 12.5],
  ['0,125', 0.125],
  ['1234,567', 1234.567],
  ['1.500', 1.5],
  [' .5 ', 0.5],
  ['5.', 5],
  ['-1,500', -1500],
  ['0', 0],
  ['', null],
  ['.', null],
  ['1,5,0', null],
  ['1,5.0', null],
  ['1.2.3', null],
  ['1e3', null],
  ['12abc', null],
])('"%s" reads as %s', (typed, amount) => {
  expect(parseAmount(typed)).toBe(amount)
})
