import type { ItemInput } from '@/services/domain/pos-service/create-item'
import type { VariationInput } from '@/services/domain/pos-service/variations'
import type { CatalogItem } from '@/types/catalog'
import type { ModifierGroup } from '@/types/modifier'
import { parseAmount } from '@/utils/amount'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

import { haveVariationsChanged, toVariationInput } from '../../variation/variation-draft'
import { findDefault, type ItemFormValues, storedVariationsOf, totalStockOf } from '../item-form'

// The values that these rules take hold the variations of `variationsOf`

/** Why the item cannot be saved: an alert's title and text. */
export function findProblem(values: ItemFormValues, isRoute: boolean): [string, string] | null {
  const { variations } = values
  if (!values.name.trim()) return ['Required Field', 'Please enter an item name.']
  if (variations.length <= 1) {
    if (parseAmount(values.price) === null) return ['Required Field', 'Please enter a price.']
  } else if (!isRoute && !variations.some(({ price }) => price > 0)) {
    return ['Error', 'At least one variation must have a valid price']
  }
  return values.categoryId ? null : ['Required Field', 'Please select a category.']
}

const idsOf = (groups: readonly ModifierGroup[]) => String(groups.map(({ id }) => id).sort())

/** Their order does not count. */
export const haveModifierGroupsChanged = (stored: readonly ModifierGroup[], chosen: ModifierGroup[] | null) =>
  chosen !== null && idsOf(chosen) !== idsOf(stored)

const COMPARED = [
  ...['name', 'description', 'price', 'cost', 'stock'],
  ...['categoryId', 'departmentId', 'trackStock'],
] as (keyof ItemFormValues)[]

export const hasUnsavedChanges = (opened: ItemFormValues, values: ItemFormValues): boolean =>
  COMPARED.some((field) => opened[field] !== values[field]) ||
  opened.tile.color !== values.tile.color ||
  opened.tile.imageUri !== values.tile.imageUri ||
  haveVariationsChanged(opened.variations, values.variations)

const endsTracking = (item: CatalogItem, { trackStock }: ItemFormValues) =>
  !trackStock && Boolean(item.track_stock ?? true)

/** The new, the changed and the removed ones. */
function toVariationChanges(item: CatalogItem, values: ItemFormValues): VariationInput[] {
  const stored = storedVariationsOf(item)
  const changed = values.variations.flatMap((draft): VariationInput[] => {
    const before = stored.find(({ id }) => id === draft.id)
    const input = { ...toVariationInput(draft), unit_id: draft.unit_id ?? values.unitId }
    if (!before) return [{ ...input, isNew: true, location_id: item.location_id }]
    if (values.variations.length === 1 && before.track_stock && !values.trackStock) {
      return [{ ...input, stock_quantity: 0 }]
    }
    return haveVariationsChanged([before], [draft]) || endsTracking(item, values) ? [input] : []
  })
  const removed = stored
    .filter(({ id }) => !values.variations.some((draft) => draft.id === id))
    .map((draft) => toVariationInput({ ...draft, is_active: false, is_default: false }))
  return [...changed, ...removed]
}

/** Undefined where the form changed no stock: the one that it read is older than the sales made since. */
function findNewStock(item: CatalogItem, values: ItemFormValues, changes: readonly VariationInput[]) {
  if (values.variations.length === 0) {
    const stock = endsTracking(item, values) ? 0 : normalizeStockQuantity(values.stock)
    return stock === (item.stock_quantity ?? 0) ? undefined : stock
  }
  const isChanged = changes.some(
    ({ stock_quantity, stock_moves, is_active }) => stock_quantity !== undefined || stock_moves || !is_active,
  )
  return isChanged ? totalStockOf(values.variations) : undefined
}

/** All but a picture that has yet to be uploaded. What the user has cleared is stored as none. */
export function toItemChanges(item: CatalogItem, values: ItemFormValues): ItemInput {
  const { tile, departmentId, isTaxable } = values
  const variations = toVariationChanges(item, values)
  const stock_quantity = findNewStock(item, values, variations)
  const lead = findDefault(values.variations)
  const typedPrice = parseAmount(values.price) ?? 0
  return {
    name: values.name,
    description: values.description,
    price: values.variations.length > 1 ? lead!.price || item.price : typedPrice,
    category_id: values.categoryId,
    track_stock: values.trackStock,
    tile_color: tile.color,
    variations,
    ...(stock_quantity !== undefined && { stock_quantity }),
    ...(item.image_url && !tile.imageUri && { image_url: null }),
    ...(departmentId !== (item.department_id ?? null) && { department_id: departmentId }),
    ...(isTaxable !== Boolean(item.is_taxable ?? true) && { is_taxable: isTaxable }),
    // The item's own, older link was shown as its only variation's: it would come back.
    ...(item.recipe_id && values.variations.length === 1 && lead!.hasRecipeChanges && { recipe_id: null }),
  }
}
