import { aSoldLine, aTransaction } from '@test/transactions'

import { sumsOf } from './sums'

test.each([
  { why: 'less than the lines', totals: [1000], amount: 900, stored: 0, discount: 100 },
  { why: 'tax on top', totals: [1000], amount: 1100, stored: 0, discount: 0 },
  { why: 'tax on top hides no discount', totals: [1000], amount: 990, stored: 100, discount: 100 },
  { why: 'residue of fractions', totals: [0.1, 0.2], amount: 0.3, stored: 0, discount: 0 },
  { why: 'no lines', totals: [], amount: 900, stored: 100, discount: 0 },
])('the discount shown: $why', ({ totals, amount, stored, discount }) => {
  const items = totals.map((total_price) => aSoldLine({ total_price }))
  expect(sumsOf(aTransaction({ items, amount, discount_amount: stored })).discount).toBe(discount)
})

test.each([
  { why: 'within the prices', method: 'inclusive', amount: 18_000, label: 'VAT (Inclusive)' },
  { why: 'on top', method: 'additive', amount: 20_745.76, label: 'VAT' },
])('a tax $why is called "$label"', ({ method, amount, label }) => {
  const tax = { name: 'VAT', method, amount: 2745.76 }
  const line = aSoldLine({ total_price: 18_000, tax_amount: tax.amount, tax_details: JSON.stringify([tax]) })
  expect(sumsOf(aTransaction({ items: [line], amount }))).toEqual({
    subtotal: 18_000,
    taxes: [{ label, amount: 2745.76 }],
    discount: 0,
  })
})
