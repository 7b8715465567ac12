import { aCategory, anItem, aVariation } from '@test/catalog'
import type { CatalogItem, Unit } from '@/types/catalog'
import { listChangesBetween } from '@/utils/changes'

import { newVariationDraft, withStockCount } from '../variation/variation-draft'
import * as creating from './create/new-item'
import { fillFromProduct } from './create/product-fill'
import * as editing from './edit/item-update'
import { blankItemForm, followVariations, type ItemFormValues, toItemForm, variationsOf } from './item-form'

const LAYER = { isCreating: false, isRoute: false }

function entered(values: ItemFormValues, kind = LAYER): ItemFormValues {
  return { ...values, variations: variationsOf(values, kind, null) }
}

/** As the stock's own window counts it. */
const stockOf = (opened: ItemFormValues, quantity: number) =>
  followVariations(opened, opened.variations, [withStockCount(opened.variations[0]!, quantity)], LAYER)

/** What somebody enters in each field. Without an entry for a new field, this does not compile. */
const entries: Omit<ItemFormValues, 'groups' | 'costing' | 'variations'> = {
  name: 'Chai',
  description: 'Hot',
  tile: { imageUri: 'https://x/chai.png', color: '#009844', label: '' },
  categoryId: 'drinks',
  departmentId: 'bar',
  trackStock: false,
  isTaxable: false,
  price: '250',
  cost: '80',
  barcode: '4006381333931',
  stock: '12',
  expiry: '2027-01-31',
  unitId: 'cup',
}

describe.each(Object.entries(entries))('what is entered as %s', (field, entry) => {
  test('is stored with a new item, and not dropped without a question unless it is little', () => {
    const values = entered({ ...blankItemForm(), [field]: entry }, { isCreating: true, isRoute: false })
    expect(toItemForm(creating.toNewItem(values) as CatalogItem, false)).toMatchObject({ [field]: entry })
    const isLittle = ['departmentId', 'unitId', 'trackStock', 'isTaxable'].includes(field)
    expect(creating.hasEntries(values)).toBe(!isLittle)
  })

  test('is stored with an item that was there, and asked for before it is dropped', () => {
    const item = anItem({ variations: [aVariation()] })
    const opened = toItemForm(item, false)
    const changes = field === 'stock' ? stockOf(opened, 12) : { [field]: entry }
    const [before, after] = [entered(opened), entered({ ...opened, ...changes })]
    const { changed, variations } = editing.toItemEdit(item, before, after)
    const stored = { ...item, ...changed, variations: variations!.changed } as CatalogItem
    expect(toItemForm(stored, false)).toMatchObject({ [field]: entry })
    expect(editing.hasUnsavedChanges(before, after)).toBe(true)
  })
})

describe('a new item', () => {
  const valid = { ...blankItemForm(), name: 'Tea', price: '5', stock: '3', categoryId: 'c', unitId: 'u' }
  const creation = (typed: Partial<ItemFormValues>, isRoute = false) =>
    entered({ ...valid, ...typed }, { isCreating: true, isRoute })
  const two = (second: object) => [newVariationDraft({ is_default: true }), newVariationDraft(second)]

  test.each([
    { typed: { name: ' ', price: '' }, problem: 'an item name' },
    { typed: { price: '.' }, problem: 'a valid price' },
    { typed: { price: '0.00' }, problem: 'a valid price' },
    { typed: { price: '0.01' }, problem: null },
    { typed: { variations: two({ price: 0 }) }, problem: 'At least one variation' },
    { typed: { variations: two({ price: 0 }) }, isRoute: true, problem: null },
    { typed: { categoryId: null, unitId: null }, problem: 'a category' },
    { typed: { unitId: null }, problem: 'a unit' },
    { typed: { stock: '' }, problem: 'a valid stock quantity' },
    { typed: { stock: '' }, isRoute: true, problem: null },
    { typed: { stock: '', trackStock: false }, problem: null },
    { typed: { variations: two({ price: 1, stock_quantity: undefined }) }, problem: 'All variations' },
  ])('case %#: $problem', ({ typed, isRoute = false, problem }) => {
    expect(creating.findProblem(creation(typed, isRoute), isRoute, 'owner')?.[0] ?? null).toEqual(
      problem && expect.stringContaining(problem),
    )
  })

  test('a variation that tracks no stock does not get that of the others', () => {
    const variations = [
      newVariationDraft({ is_default: true, price: 5, stock_quantity: 7 }),
      newVariationDraft({ price: 8, track_stock: false, stock_quantity: undefined }),
    ]
    expect(creating.toNewItem(creation({ variations }))).toMatchObject({
      stock_quantity: 7,
      variations: [{ stock_quantity: 7 }, { stock_quantity: 0 }],
    })
  })

  test.each([
    { why: 'sizes alone', price: '', sizes: ['350 ml', '1 L'] },
    { why: 'a single size', price: '', sizes: ['350 ml'] },
    {
      why: 'a price of its own beside sizes',
      price: '900',
      sizes: ['350 ml'],
      offered: ['Regular', '350 ml'],
    },
  ])('is sold as what was given a price: $why', ({ price, sizes, offered = sizes }) => {
    const opened = creation({ price })
    const added = sizes.map((name) => newVariationDraft({ name, price: 1000, stock_quantity: 24 }))
    const next = [...opened.variations, ...added]
    const values = { ...opened, ...followVariations(opened, opened.variations, next, LAYER) }
    const { variations = [], ...item } = creating.toNewItem(values)
    expect(variations.map(({ name }) => name)).toEqual(offered)
    expect(variations.map(({ is_default }) => is_default)).toEqual(offered.map((_, index) => index === 0))
    expect(item.price).toBe(variations[0]!.price)
  })

  test.each([
    { names: ['Gram', 'Box', 'Per Item'], layer: 'Per Item', route: 'Per Item' },
    { names: ['Gram', 'Box'], layer: 'Box', route: undefined },
    { names: ['Gram'], layer: 'Gram', route: undefined },
  ])('its unit among $names', ({ names, layer, route }) => {
    const units = names.map((name) => ({ name }) as Unit)
    expect([false, true].map((isRoute) => creating.findDefaultUnit(units, isRoute)?.name)).toEqual([
      layer,
      route,
    ])
  })

  test('a product fills only what is empty', () => {
    const categories = [aCategory({ name: 'Bread' }), aCategory({ name: 'Drinks' })]
    const product = { name: 'Cola', price: 2.5, category: 'Food, SOFT DRINKS', imageUrl: 'https://x/c.png' }
    expect(fillFromProduct({ ...blankItemForm(), name: 'Mine' }, product, categories)).toEqual({
      price: '2.5',
      categoryId: categories[1]!.id,
      tile: expect.objectContaining({ imageUri: product.imageUrl }),
    })
  })
})

describe('an edit', () => {
  const regular = aVariation({ price: 100, cost_price: 40 })
  const large = aVariation({ name: 'Large', price: 200, is_default: false, stock_quantity: 4 })
  const one = anItem({ price: 100, category_id: 'c', variations: [regular] })
  const both = { ...one, variations: [regular, large] }
  function changesOf(item: CatalogItem, typed: Partial<ItemFormValues>, isRoute = false) {
    const kind = { ...LAYER, isRoute }
    const opened = toItemForm(item, isRoute)
    const edit = editing.toItemEdit(item, entered(opened, kind), entered({ ...opened, ...typed }, kind))
    const { loaded, changed } = edit.variations!
    const variations = listChangesBetween(loaded, changed, ({ id }) => id).changed
    return { ...edit.changed, variations: variations.map(({ id, changed: fields }) => ({ id, ...fields })) }
  }

  test.each([
    { why: 'one variation', item: one },
    { why: 'two', item: both },
    { why: 'none', item: { ...one, variations: [] } },
  ])('of the name alone sends neither stock nor variations: $why', ({ item }) => {
    expect(changesOf(item, { name: ' Tea ' })).toEqual({ name: ' Tea ', variations: [] })
  })

  test.each([false, true])(
    'of the price reaches a lone variation that is no default; route: %s',
    (isRoute) => {
      const { variations } = changesOf({ ...one, variations: [large] }, { price: '250' }, isRoute)
      expect(variations).toEqual([{ id: large.id, price: 250 }])
    },
  )

  test('that ends tracking empties the stock', () => {
    expect(changesOf(one, { trackStock: false })).toMatchObject({
      stock_quantity: 0,
      variations: [{ track_stock: false, stock_quantity: 0 }],
    })
  })

  test('that empties the cost clears it in the layer and keeps it in the route', () => {
    expect(changesOf(one, { cost: '' }).variations).toMatchObject([{ cost_price: null }])
    expect(changesOf(one, { cost: '' }, true).variations).toEqual([])
  })

  test('that makes a variation track its stock makes the item do so', () => {
    const untracked = both.variations.map((variation) => ({ ...variation, track_stock: false }))
    const opened = toItemForm({ ...both, track_stock: false, variations: untracked }, false)
    const [first, second] = opened.variations
    const next = [first!, withStockCount({ ...second!, track_stock: true }, 6)]
    expect(followVariations(opened, opened.variations, next, LAYER).trackStock).toBe(true)
  })

  test.each([
    { why: 'is added with a stock', before: undefined, stock: 6, tracks: true },
    { why: 'is added, then stocked', before: 0, stock: 6, tracks: true },
    { why: 'is added without a stock', before: undefined, stock: 0, tracks: false },
    { why: "is added beside the route's own switch", stock: 6, isRoute: true, tracks: false },
  ])('of an untracked item, when a variation $why', ({ before, stock, isRoute = false, tracks }) => {
    const opened = entered(toItemForm({ ...one, track_stock: false }, isRoute))
    const added = newVariationDraft({ price: 200, stock_quantity: before })
    const shown = before === undefined ? opened.variations : [...opened.variations, added]
    const next = [...opened.variations, { ...added, stock_quantity: stock }]
    expect(followVariations(opened, shown, next, { ...LAYER, isRoute }).trackStock).toBe(tracks)
  })

  test("of the route's unit reaches the default one of several variations", () => {
    expect(changesOf(both, { unitId: 'box' }, true).variations).toMatchObject([
      { id: regular.id, unit_id: 'box' },
    ])
  })

  test.each([
    { typed: { name: ' ' }, problem: 'Please enter an item name.' },
    { typed: { price: '.' }, problem: 'Please enter a price.' },
    { typed: { price: '0' }, problem: undefined },
    { typed: { categoryId: null }, problem: 'Please select a category.' },
    {
      typed: { variations: [newVariationDraft(), newVariationDraft()] },
      problem: 'At least one variation must have a valid price',
    },
  ])('is checked: $problem', ({ typed, problem }) => {
    expect(editing.findProblem(entered({ ...toItemForm(one, false), ...typed }), false)?.[1]).toBe(problem)
  })
})
