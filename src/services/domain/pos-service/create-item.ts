import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { Json } from '@/types/database'

import { dataOf, generateUUID } from '@/services/domain/shared/catalog-copies'
import { getCurrentUserId } from '@/services/platform/database/records'
import { logFailure } from '@/utils/errors'
import { normalizeStockQuantity } from '@/utils/stock-quantity'
import { cacheItems } from './items'
import { changeRecipes, withSameFields } from './update-item'
import { creationTimeOf, toRecipeLinkSelection, toVariationRow, type VariationInput } from './variations'

export type ItemInput = Partial<Omit<CatalogItem, 'variations'>> & { variations?: VariationInput[] }

/** Items that a form has sent before: the answer may have been lost. */
const tried = new Set<string>()

const removeOthers = (itemId: string, variations: readonly { id?: string }[]) =>
  supabase
    .from('pos_variations')
    .delete()
    .eq('item_id', itemId)
    .not('id', 'in', `(${variations.map(({ id }) => id)})`)

/**
 * Creates the item and its variations on the backend, all or nothing, and copies them to this device. An item without
 * variations gets one, "Regular", which takes the barcode. Called again with the same `id`, it replaces what an earlier
 * try has stored.
 */
export const createItem = (input: ItemInput) =>
  logFailure('Error in createItem:', async () => {
    console.log('Creating item:', JSON.stringify(input))
    const { variations = [], barcode, unit_id, ...fields } = input
    const variationInputs =
      variations.length > 0 ? variations : [{ name: 'Regular', is_default: true, barcode }]
    const stock_quantity = normalizeStockQuantity(input.stock_quantity)
    const location_id = input.location_id || getCurrentLocationId()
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
      // Scanned, a variation's code picks that variation, and the item's own code asks which one.
      barcode: variationInputs.some((one) => one.barcode === barcode) ? null : barcode,
    }

    console.log('Creating variations:', JSON.stringify(variationInputs))
    const rows = withSameFields(
      variationInputs.map((variation, index) => ({
        ...shared,
        ...toVariationRow(variation, input.track_stock, now),
        created_at: creationTimeOf(index),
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
      changed: toRecipeLinkSelection(variationInputs[index]?.recipes),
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
