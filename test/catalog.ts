/*
 * Builds catalog records for tests, from a single variation up to the snapshot of a big shop. Each
 * builder fills in working defaults and spreads the caller's `over` last, so a test names only the
 * fields it cares about. Ids are random at every call, so records belong together only where an id
 * is passed on, while the timestamps are fixed.
 */
import { randomUUID } from 'node:crypto'

import type { ItemEdit, VariationEntry } from '@/services/domain/pos-service/update-item'
import type { CatalogItem, Category, ItemVariation } from '@/types/catalog'
import { CATALOG_SNAPSHOT_SCHEMA_VERSION, type CatalogSnapshot } from '@/types/catalog-snapshot'

export const longAgo = '2026-01-01T08:00:00.000Z'

export const aVariation = (over: Partial<ItemVariation> = {}): ItemVariation => ({
  id: randomUUID(),
  item_id: randomUUID(),
  name: 'Regular',
  price: 1250.5,
  stock_quantity: 10,
  is_default: true,
  is_active: true,
  track_stock: true,
  created_at: longAgo,
  updated_at: longAgo,
  ...over,
})

/** What a form hands over that has loaded nothing but what it changes. */
export const anItemEdit = (
  changed: ItemEdit['changed'],
  { edited = [], added = [] }: { edited?: VariationEntry[]; added?: Partial<VariationEntry>[] } = {},
): ItemEdit => ({
  loaded: {},
  changed,
  variations: {
    loaded: edited.map(({ id }) => ({ id })),
    changed: [...edited, ...added.map((one) => ({ id: randomUUID(), ...one }))],
  },
})

/** With one variation by default. */
export function anItem(over: Partial<CatalogItem> = {}): CatalogItem {
  // Settled before the record is built, so that the default variation points at this item even
  // when the caller chose the id. Variations that are passed in replace the default one and keep
  // their own `item_id`.
  const id = over.id ?? randomUUID()
  return {
    id,
    name: 'Chapati',
    price: 1250.5,
    stock_quantity: 10,
    user_id: randomUUID(),
    is_active: true,
    track_stock: true,
    is_taxable: true,
    recipe_auto_deplete: false,
    created_at: longAgo,
    updated_at: longAgo,
    variations: [aVariation({ item_id: id })],
    ...over,
  }
}

export const aCategory = (over: Partial<Category> = {}): Category => ({
  id: randomUUID(),
  name: 'Breads',
  user_id: randomUUID(),
  is_active: true,
  created_at: longAgo,
  updated_at: longAgo,
  ...over,
})

/**
 * The number in `generation` is `longAgo` in milliseconds. The checksum is a constant: it is not
 * worked out from the contents, and stays the same when items are passed in.
 */
export const aSnapshot = (over: Partial<CatalogSnapshot> = {}): CatalogSnapshot => ({
  schemaVersion: CATALOG_SNAPSHOT_SCHEMA_VERSION,
  generation: `1767254400000-${randomUUID().slice(0, 8)}`,
  fetchedAt: longAgo,
  checksum: '811c9dc5',
  userId: randomUUID(),
  locationId: randomUUID(),
  categories: [],
  departments: [],
  items: [],
  units: [],
  discounts: [],
  ...over,
})

/** The size of a big shop: every second item comes in two sizes, and all fields are filled. */
export function aBigSnapshot(itemCount = 10_000, categoryCount = 300): CatalogSnapshot {
  // One owner and one location for all records, as the builders would otherwise make up a new
  // owner for each.
  const [user_id, location_id] = [randomUUID(), randomUUID()]
  const categories = Array.from({ length: categoryCount }, (_, index) =>
    aCategory({ name: `Category ${index}`, user_id, location_id, tile_color: '#801cfc', icon_name: 'cafe' }),
  )
  const items = Array.from({ length: itemCount }, (_, index) => {
    const id = randomUUID()
    // Both sizes of an item share a barcode of 13 digits: for index 5 it is 6000000000005.
    const variation = (size: string) =>
      aVariation({ item_id: id, name: size, is_default: size === 'Regular', barcode: `${6e12 + index}` })
    // The remainder deals the items out over the categories: of 300, item 301 gets the one at
    // index 1. With no categories the id stays undefined. Items with an odd index have two sizes,
    // so 10,000 items make 15,000 variations.
    return anItem({
      id,
      name: `Item ${index}`,
      description: 'Freshly made every morning',
      category_id: categories[index % categoryCount]?.id,
      user_id,
      location_id,
      stock_keeping_unit: `SKU-${index}`,
      tile_color: '#801cfc',
      variations: index % 2 ? [variation('Regular'), variation('Large')] : [variation('Regular')],
    })
  })
  return aSnapshot({ userId: user_id, locationId: location_id, categories, items })
}
