import { anItem, aVariation } from '@test/catalog'

import { letterOf, priceTextOf, stockLineOf } from './item-texts'

const [some, retired] = [
  aVariation({ price: 5, stock_quantity: 617 }),
  aVariation({ price: 7, is_active: false }),
]
const cooked = aVariation({ price: 4, stock_quantity: 0, track_stock: false })
const empty = aVariation({ price: 6, stock_quantity: 0 })

test.each([
  { why: 'several', item: { variations: [some, some, retired] }, stock: '1,234 in stock', price: '2 prices' },
  { why: 'one active', item: { variations: [retired, some] }, stock: '617 in stock', price: '$5' },
  { why: 'none active', item: { variations: [retired] }, stock: 'Out of stock', price: '$9' },
  {
    why: 'not tracked',
    item: { variations: [], track_stock: false },
    stock: 'Stock not tracked',
    price: '$9',
  },
  {
    why: 'a dish of which no size is tracked',
    item: { variations: [cooked, cooked, retired] },
    stock: 'Stock not tracked',
    price: '2 prices',
  },
  {
    why: 'one size tracked',
    item: { variations: [cooked, empty] },
    stock: 'Out of stock',
    price: '2 prices',
  },
])('a row: $why', ({ item: over, stock, price }) => {
  const item = anItem({ price: 9, ...over })
  expect(stockLineOf(item)).toEqual({ text: stock, isOut: stock === 'Out of stock' })
  expect(priceTextOf(item, (amount) => `$${amount}`)).toBe(price)
})

test.each([
  ['tea', 'T'],
  ['🍕 slice', '🍕'],
  ['', 'I'],
])('the letter of "%s"', (name, letter) => {
  expect(letterOf(anItem({ name }))).toBe(letter)
})
