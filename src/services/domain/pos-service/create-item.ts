import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { Json } from '@/types/database'

import { dataOf, findLocationScope, generateUUID } from '@/services/domain/shared/catalog-copies'
import { getCurrentUserId } from '@/services/platform/database/records'
import { logFailure } from '@/utils/errors'
import { normalizeStockQuantity } from '@/utils/stock-quantity'
import { cacheItems } from './items'
import { changeRecipes, withSameFields } from './update-item'
import { madeInTurn, toRecipeLinkSelection, toVariationRow, type VariationInput } from './variations'

export type ItemInput = Partial<Omit<CatalogItem, 'variations'>> & { variations?: VariationInput[] }

/** Items that a form has sent before: the answer may have been lost. */
const tried = new Set<string>()

const removeOthers = (itemId: string, kept: readonly { id?: string }[]) =>
  supabase
    .from('pos_variations')
    .delete()
    .eq('item_id', itemId)
    .not('id', 'in', `(${kept.map(({ id }) => id)})`)

/**
 * Backend only, with a copy on this device; the item and its variations all or nothing. The barcode goes to the
 * "Regular" variation that an item without others is given, the unit to each variation without one. Called again with
 * the same `id`, it completes the first try: what that left behind becomes what is given now.
 */
export const createItem = (input: ItemInput) =>
  logFailure('Error in createItem:', async () => {
    console.log('Creating item:', JSON.stringify(input))
    const { variations = [], barcode, unit_id, ...fields } = input
    const given = variations.length > 0 ? variations : [{ name: 'Regular', is_default: true, barcode }]
    const stock_quantity = normalizeStockQuantity(input.stock_quantity)
    const location_id = findLocationScope(input.location_id)
    const now = new Date().toISOString()
    const shared = {
      user_id: input.user_id ?? (await getCurrentUserId()) ?? undefined,
      is_active: true,
      created_at: now,
      updated_at: now,
    }
    const track_stock = input.track_stock ?? true
    const item = {
      ...shared,
      ...fields,
      id: input.id ?? generateUUID(),
      stock_quantity,
      track_stock,
      location_id,
      // A code that no size has leads to the choice between them.
      barcode: given.some((one) => one.barcode === barcode) ? null : barcode,
    }

    console.log('Creating variations:', JSON.stringify(given))
    const rows = withSameFields(
      given.map((variation, index) => ({
        ...shared,
        ...toVariationRow(variation, input.track_stock, now),
        created_at: madeInTurn(index),
        stock_quantity: normalizeStockQuantity(variation.stock_quantity ?? stock_quantity),
        unit_id: variation.unit_id || unit_id,
        id: variation.id || generateUUID(),
        item_id: item.id,
        location_id: variation.location_id || location_id,
        price: Number(variation.price) > 0 ? variation.price : (input.price ?? 0),
      })),
    )
    const added = { p_items: [item] as unknown as Json, p_variations: rows as unknown as Json }
    const isRepeat = tried.has(item.id)
    tried.add(item.id)
    const [stored, removed] = await Promise.all([
      supabase.rpc('add_items', added),
      isRepeat && removeOthers(item.id, rows),
    ])
    dataOf(stored, 'Error creating item:')
    if (removed) dataOf(removed, 'Error removing variations of an earlier try:')
    console.log('Item created with ID:', item.id)

    const recipes = rows.map(({ id }, index) => ({
      variationId: id,
      loaded: [],
      changed: toRecipeLinkSelection(given[index]?.recipes),
    }))
    await changeRecipes(
      recipes.filter(({ changed }) => changed.length > 0),
      true,
    )
    const created = { ...item, variations: rows as unknown as ItemVariation[] } as CatalogItem & {
      variations: ItemVariation[]
    }
    // A copy that fails is only late: it comes with the next refresh.
    await cacheItems([item], created.variations).catch((error) =>
      console.warn('The new item is not on this device yet:', error),
    )
    return created
  })
