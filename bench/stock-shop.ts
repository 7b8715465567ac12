/*
 * Fills a location with a generated catalog and returns the first variation of the first item, for
 * the caller to sell. Rows that others point to go in first: categories, items and variations,
 * then the tax and the option group before their links to items. A failing insert throws and
 * leaves the earlier rows in place.
 */
import { randomUUID } from 'node:crypto'

import type { SupabaseClient } from '@supabase/supabase-js'

import { inChunks } from '@/services/platform/database/rows'

import { aBigSnapshot } from '../test/catalog'

/** Gives a location its items: half of them bear a tax of their own, and each tenth has options. */
export async function stockShop(
  client: SupabaseClient,
  { userId: user_id, locationId: location_id }: { userId: string; locationId: string },
  itemCount: number,
) {
  const { categories, items } = aBigSnapshot(itemCount, Math.ceil(itemCount * 0.03))
  const insert = async (table: string, rows: object[]) => {
    for (const some of inChunks(rows)) await client.from(table).insert(some).throwOnError()
  }
  const here = { user_id, location_id }
  await insert(
    'pos_categories',
    categories.map((category) => ({ ...category, ...here })),
  )
  // Variations have a table of their own, so they are taken out of the item's row.
  await insert(
    'pos_items',
    items.map(({ variations: _, ...item }) => ({ ...item, ...here })),
  )
  await insert(
    'pos_variations',
    items.flatMap(({ variations = [] }) => variations.map((variation) => ({ ...variation, ...here }))),
  )

  const [tax_id, group_id] = [randomUUID(), randomUUID()]
  await insert('pos_taxes', [{ id: tax_id, name: 'VAT', rate: 18, apply_to_all: false, location_id }])
  // Odd positions get the tax, 50 of 100 items. The item at position 0, whose variation is
  // returned, has none.
  await insert(
    'pos_tax_items',
    items.filter((_, index) => index % 2).map(({ id }) => ({ tax_id, item_id: id, location_id })),
  )
  await insert('pos_modifier_groups', [{ id: group_id, name: 'Deposit', location_id }])
  await insert('pos_modifier_options', [{ group_id, name: 'Bottle', price: 500 }])
  // Positions 0, 10, 20 and so on get the group, so the returned variation's item is one of those
  // with options.
  await insert(
    'pos_item_modifier_groups',
    items.filter((_, index) => index % 10 === 0).map(({ id }) => ({ item_id: id, group_id })),
  )
  return items[0]!.variations![0]!
}
