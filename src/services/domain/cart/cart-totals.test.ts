import { randomUUID } from 'node:crypto'

import type { CartLine } from '@/types/cart'
import type { Tax } from '@/types/tax'

import { longAgo } from '@test/catalog'
import { discountAmountOf, noTaxes, taxRulesOf, totalsOf } from './cart-totals'

const aTax = (over: Partial<Tax> = {}): Tax => ({
  id: randomUUID(),
  name: 'VAT',
  rate: 18,
  apply_to_all: true,
  collection_method: 'inclusive',
  is_active: true,
  user_id: randomUUID(),
  location_id: null,
  created_at: longAgo,
  updated_at: longAgo,
  ...over,
})

const aLine = (over: Partial<CartLine> = {}): CartLine => ({
  id: randomUUID(),
  item_id: 'bread',
  variation_id: randomUUID(),
  name: 'Bread',
  price: 118,
  quantity: 1,
  totalPrice: 118,
  track_stock: false,
  ...over,
})

const vat = aTax()
const levy = aTax({ name: 'Levy', rate: 10, collection_method: 'additive' })
const links = [{ tax_id: levy.id, item_id: 'bread' }]

test.each([
  { why: 'no tax', taxes: [], taxTotal: 0, total: 118 },
  { why: 'an inclusive tax is inside the price', taxes: [vat], taxTotal: 18, total: 118 },
  { why: 'an additive one comes on top', taxes: [levy], taxTotal: 11.8, total: 129.8 },
  { why: 'both', taxes: [levy, vat], taxTotal: 29.8, total: 129.8 },
  { why: 'one that is off', taxes: [{ ...levy, is_active: false }], taxTotal: 0, total: 118 },
  { why: 'one for chosen items', taxes: [{ ...levy, apply_to_all: false }], taxTotal: 11.8, total: 129.8 },
  { why: 'one for others', taxes: [aTax({ apply_to_all: false })], taxTotal: 0, total: 118 },
  { why: 'not taxable', taxes: [vat, levy], line: { is_taxable: false }, taxTotal: 0, total: 118 },
])('taxes: $why', ({ taxes, line, taxTotal, total }) => {
  const totals = totalsOf([aLine(line)], 0, taxRulesOf(taxes, links))
  expect(totals.taxTotal).toBeCloseTo(taxTotal, 10)
  expect(totals.total).toBeCloseTo(total, 10)
  expect(totals.items[0]!.taxAmount).toBeCloseTo(taxTotal, 10)
})

test('several inclusive taxes share what the price holds, and are listed before the additive ones', () => {
  const city = aTax({ name: 'City', rate: 2 })
  const { items } = totalsOf([aLine({ totalPrice: 120 })], 0, taxRulesOf([levy, vat, city], []))
  expect(items[0]!.taxDetails).toMatchObject([
    { name: 'VAT', method: 'inclusive', amount: expect.closeTo(18) },
    { name: 'City', method: 'inclusive', amount: expect.closeTo(2) },
    { name: 'Levy', method: 'additive', amount: 12, rate: 10, tax_id: levy.id },
  ])
})

test.each([
  { discount: 20, bases: [48, 32], total: 88 },
  { discount: 130, bases: [0, 0], total: 0 },
])('a cart discount of $discount lowers the tax of each line', ({ discount, bases, total }) => {
  const lines = [aLine({ totalPrice: 60 }), aLine({ totalPrice: 40 })]
  const totals = totalsOf(lines, discount, taxRulesOf([levy], []))
  expect(totals.items.map(({ taxAmount }) => taxAmount! * 10)).toEqual(
    bases.map((base) => expect.closeTo(base)),
  )
  expect(totals.total).toBeCloseTo(total)
})

test.each([
  { why: 'half a cent', price: 56.7, amount: 15, discount: 8.51, total: 48.19 },
  { why: 'all of it', price: 56.7, amount: 100, discount: 56.7, total: 0 },
])(
  'a percentage comes to whole cents, and the total is less by them: $why',
  ({ price, amount, discount, total }) => {
    const lines = [aLine({ totalPrice: price })]
    expect(discountAmountOf(lines, { type: 'percentage', amount })).toBe(discount)
    expect(totalsOf(lines, discount, noTaxes).total).toBe(total)
  },
)
