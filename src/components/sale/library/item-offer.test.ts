import type { CartLine } from '@/types/cart'
import type { CatalogItem } from '@/types/catalog'

import { anItem, aVariation } from '@test/catalog'

import { defaultVariationOf, findPlainLine, isVariationSoldOut, outcomeOfTap } from './item-offer'

test.each([
  { why: 'none left', stock: 0, soldOut: true },
  { why: 'less than a whole one', stock: 0.9, soldOut: true },
  { why: 'one left', stock: 1, soldOut: false },
  { why: "the item's stock stands in for a missing one", stock: null, itemStock: 3, soldOut: false },
  { why: 'the variation is not tracked', stock: 0, tracked: 0, soldOut: false },
  { why: 'the item is not tracked', stock: 0, itemTracked: false, soldOut: false },
  { why: 'a missing flag counts as tracked', stock: 0, tracked: null, itemTracked: null, soldOut: true },
  { why: 'the shop sells what it does not have', stock: 0, allow: true, soldOut: false },
])('sold out: $why', ({ stock, itemStock = 0, tracked = true, itemTracked = true, allow, soldOut }) => {
  // Rows of the local database hold 0 for false and null for what is missing.
  const variation = aVariation({ stock_quantity: stock as number, track_stock: tracked as boolean })
  const item = anItem({ stock_quantity: itemStock, track_stock: itemTracked as boolean })
  expect(isVariationSoldOut(item, variation, allow)).toBe(soldOut)
})

const [regular, large, gone, hidden] = [
  aVariation({ name: 'Regular', is_default: false }),
  aVariation({ name: 'Large' }),
  aVariation({ name: 'Gone', stock_quantity: 0 }),
  aVariation({ name: 'Hidden', is_active: false }),
]

test.each([
  { variations: [regular, large], is: large },
  { variations: [hidden, regular], is: regular },
  { variations: [hidden], is: hidden },
  { variations: [], is: undefined },
])('the default of $variations.length variations', ({ variations, is }) => {
  expect(defaultVariationOf(anItem({ variations }))).toBe(is)
})

const soldOut: Partial<CatalogItem> = { variations: [gone] }

test.each([
  { why: 'one variation', item: { variations: [regular] }, to: { type: 'add', variation: regular } },
  { why: 'several', item: { variations: [gone, large] }, to: { type: 'choose-variation' } },
  { why: 'one is hidden', item: { variations: [hidden, large] }, to: { type: 'choose-variation' } },
  { why: 'all are gone', item: { variations: [gone, gone] }, to: { type: 'sold-out' } },
  { why: 'the only one is gone', item: soldOut, to: { type: 'sold-out' } },
  { why: 'options come first', item: soldOut, hasModifiers: true, to: { type: 'customize' } },
  { why: 'none at all', item: { variations: [] }, to: { type: 'add', variation: undefined } },
])('a tap: $why', ({ item, hasModifiers = false, to }) => {
  expect(outcomeOfTap(anItem(item), { hasModifiers, allowOutOfStockSales: false })).toEqual(to)
})

test('one more of the same never raises a line that costs something else', () => {
  const single = aVariation({ id: 'single', item_id: 'burger', price: 1200 })
  const plain = { item_id: 'burger', variation_id: 'single', price: 1200 } as CartLine
  const withCheese = { ...plain, modifiers: [{ name: 'Cheese' }] } as CartLine
  const earlier = { ...plain, price: 1000 }
  expect(findPlainLine([withCheese, earlier, plain], single)).toBe(plain)
  expect(findPlainLine([withCheese, earlier], single)).toBeUndefined()
  expect(findPlainLine([{ ...earlier, customPrice: 900 }], single)).toMatchObject({ customPrice: 900 })
})
