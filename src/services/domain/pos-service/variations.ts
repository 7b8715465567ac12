import { backendNow } from '@/services/platform/backend-clock'
import { asSqlBoolean } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import type { ItemVariation, VariationRecipeLink } from '@/types/catalog'
import type { Database } from '@/types/database'
import type { StockMove } from '@/types/stock'

import { dataOf } from '@/services/domain/shared/catalog-copies'
import { logFailure } from '@/utils/errors'
import { normalizeStockQuantity } from '@/utils/stock-quantity'
import type { RecipeLinkSelection } from './recipes'

type VariationRow = Database['public']['Tables']['pos_variations']['Update']

/** As the editors hand it over, with what they have typed or attached to it. */
export type VariationInput = Partial<Omit<ItemVariation, 'recipes'>> & {
  expiry_date?: string | null
  cost?: unknown
  /** Not stored yet, although it has its id. */
  isNew?: boolean
  /** They change the stock by an amount. `stock_quantity` would undo sales that were made meanwhile. */
  stock_moves?: StockMove[]
  /** Absent: its recipes stay as they are. */
  recipes?: (Partial<VariationRecipeLink> & { quantity?: number })[]
}

/** An item that tracks no stock has no variation that does. */
export const getEffectiveVariationTrackStock = (itemFlag: unknown, ownFlag: unknown): boolean =>
  asSqlBoolean(itemFlag, true) === 1 && asSqlBoolean(ownFlag, true) === 1

export const sanitizeVariationForPersistence = ({
  recipes: _,
  cost: _cost,
  stock_moves: _moves,
  isNew: _isNew,
  ...row
}: VariationInput) => row as VariationRow

/**
 * Variations are shown in the order of their creation. Those that are created together get times a millisecond apart.
 */
export const creationTimeOf = (index: number): string =>
  new Date(backendNow().getTime() + index).toISOString()

/** The fields that every write of a variation sets. Without a `stock_quantity`, the stock stays as it is. */
export const toVariationRow = (variation: VariationInput, itemTracksStock: unknown, now: string) => ({
  ...sanitizeVariationForPersistence(variation),
  stock_quantity:
    variation.stock_quantity === undefined ? undefined : normalizeStockQuantity(variation.stock_quantity),
  barcode: variation.barcode || null,
  cost_price: variation.cost_price ?? null,
  track_stock: getEffectiveVariationTrackStock(itemTracksStock, variation.track_stock),
  unit_id: variation.unit_id || null,
  recipe_id: variation.recipe_id || null,
  updated_at: now,
})

export const toRecipeLinkSelection = (recipes: VariationInput['recipes'] = []): RecipeLinkSelection =>
  recipes.flatMap(({ recipe_id, recipe, quantity_used, quantity }) => {
    const link = { recipe_id: recipe_id || recipe?.id, quantity_used: Number(quantity_used ?? quantity ?? 0) }
    return link.recipe_id && link.quantity_used > 0 ? [{ ...link, recipe_id: link.recipe_id }] : []
  })

/** Backend only. What is left out of the variation is emptied. */
export const updateItemVariation = (itemId: string, variation: VariationInput & { id: string }) =>
  logFailure('Error in updateItemVariation:', async () => {
    console.log(`Updating variation ${variation.id} for item ${itemId}`)
    const row = { id: variation.id, item_id: itemId }
    dataOf(
      await supabase.from('pos_variations').select('id').match(row).single(),
      'Error checking variation:',
      'Variation not found',
    )
    const updated = dataOf(
      await supabase
        .from('pos_variations')
        .update({
          name: variation.name,
          price: variation.price,
          stock_quantity: normalizeStockQuantity(variation.stock_quantity),
          cost_price: variation.cost_price || null,
          sku: variation.sku || null,
          gtin: variation.gtin || null,
          unit_id: variation.unit_id || null,
          recipe_id: variation.recipe_id || null,
          barcode: variation.barcode || null,
          is_active: variation.is_active,
          track_stock: variation.track_stock ?? true,
          updated_at: new Date().toISOString(),
        })
        .match(row)
        .select()
        .single(),
      'Error updating variation:',
      'Failed to update variation',
    )
    console.log('Variation updated successfully:', updated)
    return updated
  })
