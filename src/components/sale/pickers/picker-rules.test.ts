/*
 * Checks the plain rules behind the pickers with tables of input and result, without rendering
 * anything. Quantities, the variation shown first and typed discounts each have their own table.
 */
import { anItem, aVariation } from '@test/catalog'
import { readManualDiscount } from './manual-discount'
import { capQuantity, firstOffered } from './variation-rules'

// A row that names no stock has 7 tracked pieces and no sales beyond stock, so 50 wanted becomes
// 7. With a stock of 0 the limit is still raised to 1, so 3 wanted gives 1.
test.each([
  { why: 'stock caps', wanted: 50, quantity: 7 },
  { why: 'at least one', wanted: -4, quantity: 1 },
  { why: 'one, even of none', wanted: 3, stock: 0, quantity: 1 },
  { why: 'untracked', wanted: 50, tracked: false, quantity: 50 },
  { why: 'sold without stock', wanted: 50, allowed: true, quantity: 50 },
])(
  '$wanted wanted gives $quantity: $why',
  ({ wanted, stock = 7, tracked = true, allowed = false, quantity }) => {
    const variation = aVariation({ stock_quantity: stock, track_stock: tracked })
    expect(capQuantity(anItem(), variation, wanted, allowed)).toBe(quantity)
  },
)

const hidden = aVariation({ name: 'hidden', is_active: false })
const gone = aVariation({ name: 'gone', stock_quantity: 0 })
/**
 * Being no default must not matter: this one wins because the others are inactive or have no
 * stock.
 */
const left = aVariation({ name: 'left', is_default: false })

test.each([
  { why: 'the first that can be sold', variations: [hidden, gone, left], first: 'left' },
  { why: 'else the first active one', variations: [hidden, gone], first: 'gone' },
  { why: 'else none', variations: [hidden], first: undefined },
])('a picker opens with $first: $why', ({ variations, first }) => {
  expect(firstOffered(anItem({ variations }), false)?.name).toBe(first)
})

// 4.35 * 100 is 434.99999999999994 in floating point. Typing 435 exceeds it by far less than half
// a cent, so it is accepted and cut to the total itself, which `toBe` compares exactly. 12.01 lies
// above 12.005 and is refused.
test.each([
  { why: 'all of it', text: '12', most: 12, amount: 12 },
  { why: 'free of charge', text: '0', most: 12, amount: 0 },
  { why: 'a cent more', text: '12.01', most: 12, amount: 'too-much' },
  { why: 'a total with a residue shows as 435.00', text: '435', most: 4.35 * 100, amount: 4.35 * 100 },
  { why: 'a decimal comma', text: '1,50', most: 12, amount: 1.5 },
  { why: 'thousands, as the register writes them', text: '1,500', most: 2000, amount: 1500 },
  ...['', '.', 'abc', '-1', '1,50,0'].map((text) => ({ why: 'no amount', text, most: 12, amount: null })),
])('"$text" off $most is $amount: $why', ({ text, most, amount }) => {
  expect(readManualDiscount(text, most)).toBe(amount)
})
