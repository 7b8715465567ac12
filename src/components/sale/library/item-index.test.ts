import { anItem, aVariation } from '@test/catalog'

import type { CatalogItem } from '@/types/catalog'

import { indexItems, keepPlaces, listItems, prepareSearch, type ItemFilter } from './item-index'

const items = [
  anItem({ name: 'Gift card' }),
  anItem({ name: 'Cola', category_id: 'soft', variations: [aVariation({ barcode: '2000000010137' })] }),
  anItem({ name: 'Lager', category_id: 'beer', department_id: 'cellar' }),
  anItem({ name: 'Porter', category_id: 'stout' }),
  anItem({ name: 'Chapati', category_id: 'breads' }),
  anItem({ name: 'Garlic bread', category_id: 'garlic' }),
]
const categoryIdToDept = new Map([
  ['soft', 'bar'],
  ['beer', 'bar'],
  ['breads', 'kitchen'],
])
const levels = { categoryIdToDept, shelfOf: new Map([['stout', 'beer']]) }

const everything: ItemFilter = { searchQuery: '', categoryId: null, subcategoryId: null, subcategoryIds: [] }
const drinks = { categoryId: 'drinks', subcategoryIds: ['soft', 'beer'] }
const breads = { categoryId: 'breads', subcategoryIds: ['garlic'] }
const names = (filter: Partial<ItemFilter>, department: string | null = null) =>
  listItems(indexItems(items, levels, department), { ...everything, ...filter }).map(({ name }) => name)

test.each([
  { why: 'no category: everything', filter: {}, listed: items.map(({ name }) => name) },
  {
    why: 'a category: its own items, and those of its subcategories',
    filter: breads,
    listed: ['Chapati', 'Garlic bread'],
  },
  { why: 'one without items of its own', filter: drinks, listed: ['Cola', 'Lager', 'Porter'] },
  {
    why: 'a subcategory, with what lies deeper',
    filter: { ...drinks, subcategoryId: 'beer' },
    listed: ['Lager', 'Porter'],
  },
  { why: 'an empty category', filter: { categoryId: 'new' }, listed: [] },
  { why: 'a search looks everywhere', filter: { ...drinks, searchQuery: ' CHAP' }, listed: ['Chapati'] },
  { why: 'a barcode', filter: { searchQuery: '2000000010137' }, listed: ['Cola'] },
  {
    why: 'blanks are no search',
    filter: { ...breads, searchQuery: '  ' },
    listed: ['Chapati', 'Garlic bread'],
  },
])('$why', ({ filter, listed }) => {
  expect(names(filter)).toEqual(listed)
})

test('the department of an item, else of its category, decides who sells it', () => {
  expect(names({}, 'bar')).toEqual(['Cola'])
  expect(names({}, 'cellar')).toEqual(['Lager'])
  expect(names({ searchQuery: 'chapati' }, 'bar')).toEqual([])
})

test('a search prepared in parts finds the same', () => {
  const index = indexItems(items, levels, null)
  expect([prepareSearch(index, 3), prepareSearch(index, 3)]).toEqual([false, true])
  expect(listItems(index, { ...everything, searchQuery: 'garlic' })).toEqual([items[5]])
})

test('whatever the office changes meanwhile, an item keeps its place, and a new one comes last', () => {
  const [gift, cola, lager] = items as [CatalogItem, CatalogItem, CatalogItem]
  const [renamed, added] = [{ ...lager, name: 'Ale' }, anItem({ name: 'Bun' })]
  expect(keepPlaces([gift, cola, lager], [renamed, added, cola])).toEqual([cola, renamed, added])
})
