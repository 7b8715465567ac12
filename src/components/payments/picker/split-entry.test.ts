import { readFirstPayment, readSplitCount } from './split-entry'

test.each([
  { typed: '1,500', amount: 4000, firstPayment: 1500, remainder: 2500 },
  { typed: '4000.00', amount: 4000, firstPayment: 4000, remainder: 0 },
  { typed: '4000.01', amount: 4000, firstPayment: null, remainder: 0 },
  { typed: '10.01', amount: 10.006, firstPayment: 10.01, remainder: 0 },
  { typed: '', amount: 4000, firstPayment: null, remainder: 4000 },
  { typed: '1.500', amount: 4000, firstPayment: null, remainder: 4000 },
  { typed: '-5', amount: 4000, firstPayment: null, remainder: 4000 },
  { typed: '0', amount: 0, firstPayment: null, remainder: 0 },
])('"$typed" of $amount leaves $remainder', ({ typed, amount, ...read }) => {
  expect(readFirstPayment(typed, amount)).toEqual(read)
})

test.each([
  ['', 2],
  ['1', 2],
  ['7.9', 7],
  ['25', 10],
  ['many', null],
])('"%s" equal payments are %s', (typed, count) => {
  expect(readSplitCount(typed)).toBe(count)
})
