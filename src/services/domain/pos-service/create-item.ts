import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { Database } from '@/types/database'

import { dataOf, findLocationScope, generateUUID } from '@/services/domain/shared/catalog-copies'
import { logFailure } from '@/utils/errors'
import { normalizeStockQuantity } from '@/utils/stock-quantity'
import { cacheItems } from './items'
import { tellRecipesNotSaved, upsertVariationRecipes } from './recipes'
import { toRecipeLinkSelection, toVariationRow, type VariationInput } from './variations'

type NewItemRow = Database['public']['Tables']['pos_items']['Insert']

export type ItemInput = Partial<Omit<CatalogItem, 'variations'>> & { variations?: VariationInput[] }

const ALREADY_THERE = '23505'

async function storeItemRow(row: NewItemRow) {
  const inserted = await supabase.from('pos_items').insert(row).select().single()
  const isRepeat = Boolean(row.id) && inserted.error?.code === ALREADY_THERE
  const stored = isRepeat ? await supabase.from('pos_items').upsert(row).select().single() : inserted
  return { item: dataOf(stored, 'Error creating item:'), isRepeat }
}

/**
 * Backend only, with a copy on this device. The barcode goes to the "Regular"
 * variation that an item without others is given, the unit to each variation without one. Called again with the same
 * `id`, it completes the first try: what that left behind becomes what is given now.
 */
export const createItem = (input: ItemInput) =>
  logFailure('Error in createItem:', async () => {
    console.log('Creating item:', JSON.stringify(input))
    const { variations = [], barcode, unit_id, ...fields } = input
    const stock_quantity = normalizeStockQuantity(input.stock_quantity)
    const location_id = findLocationScope(input.location_id)
    const row = { ...fields, stock_quantity, track_stock: input.track_stock ?? true, location_id }
    const { item, isRepeat } = await storeItemRow(row as NewItemRow)
    console.log('Item created with ID:', item.id)

    const given = variations.length > 0 ? variations : [{ name: 'Regular', is_default: true, barcode }]
    console.log('Creating variations:', JSON.stringify(given))
    const now = new Date().toISOString()
    const rows = given.map((variation) => ({
      ...toVariationRow(variation, input.track_stock, now),
      stock_quantity: normalizeStockQuantity(variation.stock_quantity ?? stock_quantity),
      unit_id: variation.unit_id || unit_id,
      id: variation.id || generateUUID(),
      item_id: item.id,
      user_id: item.user_id,
      location_id: variation.location_id || location_id,
      price: Number(variation.price) > 0 ? variation.price : (input.price ?? 0),
      created_at: now,
    }))
    let stored
    try {
      const table = supabase.from('pos_variations')
      const storing = isRepeat ? table.upsert(rows) : table.insert(rows)
      stored = dataOf(await storing.select(), 'Error creating variations:')
    } catch (error) {
      // An item that cannot be sold is in the way when the owner tries again.
      const { error: left } = await supabase.from('pos_items').delete().eq('id', item.id)
      if (left) console.error(`Item ${item.id} stays without variations:`, left)
      throw error
    }
    if (isRepeat) {
      const ofItem = supabase.from('pos_variations').delete().eq('item_id', item.id)
      const kept = rows.map(({ id }) => id)
      dataOf(await ofItem.not('id', 'in', `(${kept})`), 'Error removing variations of an earlier try:')
    }

    try {
      for (const [index, { id, location_id }] of rows.entries()) {
        const selection = toRecipeLinkSelection(given[index]?.recipes)
        if (selection.length > 0 || isRepeat)
          await upsertVariationRecipes(id, selection, item.user_id, location_id)
      }
    } catch (error) {
      console.error('Error saving variation recipe mappings:', error)
      tellRecipesNotSaved(error)
    }
    const created = { ...item, variations: stored as ItemVariation[] }
    // A copy that fails is only late: it comes with the next refresh.
    await cacheItems([item], created.variations).catch((error) =>
      console.warn('The new item is not on this device yet:', error),
    )
    return created
  })
