import type { Discount } from '@/types/catalog'

import { applyDiscount, calculateDiscountAmount, formatDiscountDisplay, formatDisplayValue } from './rules'

const discount = (type: string, amount: number | null) => ({ type, amount }) as Discount

test.each([
  { type: 'percentage', amount: 12.5, value: '12.5%', label: '12.5% off' },
  { type: 'amount', amount: 1500, value: 'Sh 1500.00', label: 'Sh1,500 off' },
  { type: 'variable_percentage', amount: null, value: 'Variable %', label: 'Variable % off' },
  { type: 'variable_amount', amount: null, value: 'Variable Sh', label: 'Variable Sh off' },
  { type: 'variable_amount', amount: 5, value: 'Variable Sh', label: 'Sh5 off' },
  { type: 'amount', amount: null, value: 'Sh 0.00', label: '' },
  { type: 'buy_one_get_one', amount: 5, value: 'N/A', label: '' },
])('$type of $amount reads "$value" and "$label"', ({ type, amount, value, label }) => {
  expect(formatDisplayValue(discount(type, amount), 'Sh')).toBe(value)
  expect(formatDiscountDisplay(discount(type, amount), 'Sh')).toBe(label)
})

test('without a currency, amounts are in dollars', () => {
  expect(formatDisplayValue(discount('amount', 5))).toBe('$ 5.00')
  expect(formatDiscountDisplay(null)).toBe('')
})

test.each([
  { why: 'a part of the price', of: discount('percentage', 15), off: 1.5 },
  { why: 'a percentage is not limited', of: discount('variable_percentage', 150), off: 15 },
  { why: 'a fixed amount', of: discount('variable_amount', 4), off: 4 },
  { why: 'never more than the price', of: discount('amount', 15), off: 10 },
  { why: 'not yet entered', of: discount('variable_amount', null), off: 0 },
  { why: 'of an unknown type', of: discount('buy_one_get_one', 5), off: 0 },
  { why: 'none', of: null, off: 0 },
])('off a price of 10: $why', ({ of, off }) => {
  expect(calculateDiscountAmount(10, of)).toBe(off)
  expect(applyDiscount(10, of)).toBe(10 - off)
})
