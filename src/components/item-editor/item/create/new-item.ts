import type { ItemInput } from '@/services/domain/pos-service/create-item'
import type { Unit } from '@/types/catalog'
import { parseAmount } from '@/utils/amount'

import { toVariationInput } from '../../variation/variation-draft'
import {
  findDefault,
  type ItemFormValues,
  offeredVariations,
  readStock,
  toItemFields,
  totalStockOf,
} from '../item-form'

// These rules take values with the variations of `variationsOf`.

export function findDefaultUnit(units: readonly Unit[], isRoute: boolean): Unit | undefined {
  const named = (name: string) => units.find((unit) => unit.name === name)
  return named('Per Item') ?? (isRoute ? undefined : (named('Box') ?? units[0]))
}

/** Whether leaving would lose something. A department or a unit alone does not count, nor does a switch. */
export function hasEntries(values: ItemFormValues): boolean {
  const { name, description, tile, variations } = values
  const counting = { ...values, name: name.trim(), description: description.trim() }
  const entries = Object.values({ ...counting, departmentId: null, unitId: null })
  const hasText = entries.some((entry) => typeof entry === 'string' && entry)
  return hasText || Boolean(tile.imageUri) || variations.length > 1
}

/** Why the item cannot be created yet, and the field to go to. */
export function findProblem(
  values: ItemFormValues,
  isRoute: boolean,
  userId?: string,
): [message: string, field?: keyof ItemFormValues] | null {
  const { variations } = values
  const hasOnePrice = isRoute || variations.length <= 1
  if (!values.name.trim()) return ['Please enter an item name', 'name']
  if (hasOnePrice && !((parseAmount(values.price) ?? 0) > 0)) return ['Please enter a valid price', 'price']
  if (!hasOnePrice && !variations.some(({ price }) => price > 0)) {
    return ['At least one variation must have a valid price']
  }
  if (!values.categoryId) return ['Please select a category for this item', 'categoryId']
  if (!userId) return ['You must be logged in to create an item']
  if (!values.unitId) return ['Please select a unit for this item']
  if (isRoute || !values.trackStock) return null
  if (hasOnePrice) {
    return values.stock
      ? null
      : ['Please enter a valid stock quantity when stock tracking is enabled', 'stock']
  }
  return variations.some(({ track_stock, stock_quantity }) => track_stock && (stock_quantity ?? -1) < 0)
    ? ['All variations with stock tracking enabled must have valid stock quantities']
    : null
}

/** Empty fields are null, not missing: after a failed try, the next one must also clear what the first has stored. */
export function toNewItem(values: ItemFormValues): ItemInput {
  const variations = offeredVariations(values.variations)
  const lead = findDefault(variations)
  // Without any variation, `createItem` makes the default one from the item's own fields.
  const stock = lead ? totalStockOf(variations) : readStock(values.stock)
  return {
    ...toItemFields(values),
    name: values.name.trim(),
    description: values.description.trim() || null,
    price: lead?.price ?? parseAmount(values.price) ?? 0,
    stock_quantity: values.trackStock ? stock : undefined,
    barcode: values.barcode.trim() || null,
    unit_id: values.unitId,
    variations: variations.map((variation) => {
      const name = values.variations.length === 1 ? 'Regular' : variation.name
      return toVariationInput({ ...variation, name, is_default: variation === lead })
    }),
  }
}
