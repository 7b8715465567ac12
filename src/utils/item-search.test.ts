import { anItem, aVariation } from '@test/catalog'

import { filterItemsBySearchQuery } from './item-search'

const soda = anItem({
  name: 'Soda',
  description: 'Cold drink',
  variations: [aVariation({ name: 'Small', barcode: '6001' }), aVariation({ name: 'Large', gtin: '0977' })],
})
const bread = anItem({ name: 'Brown Bread', stock_keeping_unit: 'BR-1' })
const items = [soda, bread]

test.each([
  { query: ' SODA ', found: [soda], why: 'case and blanks around do not count' },
  { query: 'br-1', found: [bread], why: 'the stock keeping unit' },
  { query: '6001', found: [soda], why: "a variation's barcode" },
  { query: '0977', found: [soda], why: "a variation's trade number" },
  { query: 'soda cold', found: [], why: 'never across two fields' },
  { query: '2', found: [soda], why: 'the number of variations' },
])('"$query": $why', ({ query, found }) => {
  expect(filterItemsBySearchQuery(items, query)).toEqual(found)
})

test.each(['', '  ', null, undefined])('the query %p leaves the very same list', (query) => {
  expect(filterItemsBySearchQuery(items, query)).toBe(items)
})

test('an item changed in place is found by its new name', () => {
  const item = anItem({ name: 'Tea' })
  expect(filterItemsBySearchQuery([item], 'tea')).toHaveLength(1)
  item.name = 'Coffee'
  expect(filterItemsBySearchQuery([item], 'tea')).toHaveLength(0)
  expect(filterItemsBySearchQuery([item], 'coffee')).toHaveLength(1)
})
