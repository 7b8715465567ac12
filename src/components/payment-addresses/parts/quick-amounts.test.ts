import { quickAmounts } from './quick-amounts'

test.each([
  { why: 'nothing due', amount: 0, chips: [0, 1000, 3000, 7000] },
  { why: 'halves go up', amount: 3500, chips: [3500, 5000, 7000, 11_000] },
  { why: 'a fraction is dropped first', amount: 3499.9, chips: [3499, 4000, 6000, 10_000] },
  { why: 'never below nothing', amount: -5, chips: [0, 1000, 3000, 7000] },
])('quickAmounts: $why', ({ amount, chips }) => expect(quickAmounts(amount)).toEqual(chips))
