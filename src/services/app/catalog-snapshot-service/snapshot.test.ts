import { aCategory, anItem, aSnapshot, aVariation } from '@test/catalog'
import type { Department, Discount, Unit } from '@/types/catalog'
import type { CatalogSnapshot } from '@/types/catalog-snapshot'

import { checksumOf, checksumOfText } from './checksum'
import { normalizeRecoverableCatalogReferences } from './repair'
import { validateCatalogSnapshot } from './validation'

beforeEach(() => void jest.spyOn(console, 'warn').mockImplementation())
afterEach(() => jest.restoreAllMocks())

test.each([
  { text: '', checksum: '811c9dc5' },
  { text: 'a', checksum: 'e40c292c' },
  { text: 'foobar', checksum: 'bf9cf968' },
  // One step for the code unit 0x2615, where bytes would take three
  { text: '☕', checksum: (Math.imul(0x811c9dc5 ^ 0x2615, 0x01000193) >>> 0).toString(16).padStart(8, '0') },
])('the checksum of "$text" is $checksum', ({ text, checksum }) => {
  expect(checksumOfText(text)).toBe(checksum)
})

test('the checksum of a catalog is that of its compact JSON, and changes with it', async () => {
  const { userId, locationId, categories, departments, items, units, discounts } = aSnapshot({
    categories: [aCategory({ parent_id: null }), aCategory()],
    items: [anItem({ name: 'Café "☕"', category_id: undefined })],
  })
  const body = { userId, locationId, categories, departments, items, units, discounts }
  expect(await checksumOf(body)).toBe(checksumOfText(JSON.stringify(body)))
  expect(await checksumOf({ ...body, items: [] })).not.toBe(await checksumOf(body))
})

test('references to rows that are not there are taken away; rows stay', () => {
  const unit = { id: 'kg' } as Unit
  const bar = { id: 'bar' } as Department
  const drinks = aCategory({ id: 'drinks', department_id: 'gone', parent_id: 'gone' })
  const teas = aCategory({ id: 'teas', department_id: 'bar', parent_id: 'drinks' })
  const sound = anItem({ id: 'sound', category_id: 'teas', department_id: 'bar', unit_id: 'kg' })
  const broken = anItem({
    id: 'broken',
    category_id: 'gone',
    category: { name: 'Gone' },
    department_id: 'gone',
    unit_id: 'gone',
    variations: [
      aVariation({ id: 'strayed', item_id: 'sound' }),
      aVariation({ id: 'unitless', item_id: 'broken', unit_id: 'gone' }),
    ],
  })
  const repaired = normalizeRecoverableCatalogReferences([sound, broken], [drinks, teas], [bar], [unit])
  expect(repaired.categories).toEqual([{ ...drinks, department_id: null, parent_id: null }, teas])
  expect(repaired.items[0]).toBe(sound)
  const { variations, ...rest } = repaired.items[1]!
  expect(variations).toMatchObject([{ item_id: 'broken' }, { id: 'unitless' }])
  expect(JSON.stringify([rest, variations])).not.toMatch(/gone|Gone/)
  expect(repaired.repairs).toEqual({
    itemDepartments: ['broken'],
    itemCategories: ['broken'],
    itemUnits: ['broken'],
    categoryDepartments: ['drinks'],
    categoryParents: ['drinks'],
    variationItems: ['strayed'],
    variationUnits: ['unitless'],
  })
  expect(console.warn).toHaveBeenCalledWith(
    '[CatalogSnapshot] Repaired dangling catalog references:',
    repaired.repairs,
  )
})

const item = (over = {}) => ({ items: [anItem({ id: 'i', ...over })] })
const variations = (...rows: object[]) =>
  item({ variations: rows.map((row) => aVariation({ id: 'v', item_id: 'i', ...row })) })
const category = (over: object) => ({ categories: [aCategory({ id: 'c', ...over })] })

test.each<{ fault: string; over: Partial<CatalogSnapshot> }>([
  { fault: 'Catalog snapshot requires user and location scope', over: { userId: '' } },
  { fault: 'Items contains a row without an ID', over: { items: [{ ...anItem(), id: '' }] } },
  { fault: 'Discounts contains duplicate ID d', over: { discounts: Array(2).fill({ id: 'd' } as Discount) } },
  { fault: 'Item i belongs to another location', over: item({ location_id: 'elsewhere' }) },
  { fault: 'Item i is missing an active variation', over: variations({ is_active: false }) },
  { fault: 'Item i has a variation without an ID', over: variations({ id: '' }) },
  { fault: 'Variations contains duplicate ID v', over: variations({}, {}) },
  { fault: 'Variation v references the wrong item', over: variations({ item_id: 'other' }) },
  { fault: 'Variation v references a missing unit', over: variations({ unit_id: 'gone' }) },
  { fault: 'Item i references a missing category', over: item({ category_id: 'gone' }) },
  { fault: 'Item i references a missing department', over: item({ department_id: 'gone' }) },
  { fault: 'Item i references a missing unit', over: item({ unit_id: 'gone' }) },
  { fault: 'Category c references a missing parent', over: category({ parent_id: 'gone' }) },
  { fault: 'Category c references a missing department', over: category({ department_id: 'gone' }) },
])('a snapshot is refused: $fault', ({ fault, over }) => {
  expect(() => validateCatalogSnapshot(aSnapshot(over))).toThrow(new Error(fault))
})
