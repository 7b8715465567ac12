import type { ItemEdit, VariationEntry } from '@/services/domain/pos-service/update-item'
import { toRecipeLinkSelection } from '@/services/domain/pos-service/variations'
import type { CatalogItem } from '@/types/catalog'
import type { ModifierGroup } from '@/types/modifier'
import { parseAmount } from '@/utils/amount'
import { changesBetween } from '@/utils/changes'
import { isEqualJson } from '@/utils/is-equal-json'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

import { haveVariationsChanged, toVariationInput, type VariationDraft } from '../../variation/variation-draft'
import {
  findDefault,
  type ItemFormValues,
  storedVariationsOf,
  toItemFields,
  totalStockOf,
} from '../item-form'

// These rules take values with the variations of `variationsOf`.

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

const TEXTS = ['price', 'cost', 'stock'] as const

export const hasUnsavedChanges = (opened: ItemFormValues, values: ItemFormValues): boolean =>
  !isEqualJson(toItemFields(opened), toItemFields(values)) ||
  TEXTS.some((field) => opened[field] !== values[field]) ||
  haveVariationsChanged(opened.variations, values.variations)

const endsTracking = (opened: ItemFormValues, values: ItemFormValues) =>
  opened.trackStock && !values.trackStock

/** The stored fields of a variation, without its stock. */
const toEntry = (draft: VariationDraft, { trackStock }: ItemFormValues): VariationEntry => ({
  id: draft.id,
  name: draft.name,
  price: draft.price,
  cost_price: draft.cost_price ?? null,
  cost_mode: draft.cost_mode ?? null,
  barcode: draft.barcode || null,
  expiry_date: draft.expiry_date,
  unit_id: draft.unit_id ?? null,
  recipe_id: draft.recipe_id ?? null,
  track_stock: trackStock && draft.track_stock,
  is_default: draft.is_default,
})

function toVariationLists(item: CatalogItem, opened: ItemFormValues, values: ItemFormValues) {
  const stored = storedVariationsOf(item)
  const costOf = (id: string) => stored.find((one) => one.id === id)?.cost_price ?? null
  // A cost that follows recipes is stored as it is shown now, although nobody has typed it.
  const loaded = opened.variations.map((draft) => ({
    ...toEntry(draft, opened),
    cost_price: costOf(draft.id),
  }))
  const changed = values.variations.map((draft): VariationEntry => {
    const entry = toEntry(draft, values)
    const { stock_quantity } = toVariationInput(draft)
    if (draft.isNew) {
      const unit_id = draft.unit_id ?? values.unitId
      return { ...entry, unit_id, stock_quantity, location_id: item.location_id }
    }
    const isEmptied = values.variations.length === 1 && endsTracking(opened, values)
    return { ...entry, stock_quantity: isEmptied ? 0 : stock_quantity }
  })
  return { loaded, changed }
}

/** Undefined if the form did not change the stock: sales have been made since it was read. */
function findNewStock(opened: ItemFormValues, values: ItemFormValues) {
  const { variations } = values
  if (variations.length === 0) {
    const stock = endsTracking(opened, values) ? 0 : normalizeStockQuantity(values.stock)
    return stock === normalizeStockQuantity(opened.stock) ? undefined : stock
  }
  const idsOf = (drafts: readonly VariationDraft[]) => String(drafts.map(({ id }) => id))
  const isChanged =
    idsOf(opened.variations) !== idsOf(variations) ||
    variations.some(({ stockChange }) => stockChange) ||
    (variations.length === 1 && endsTracking(opened, values))
  return isChanged ? totalStockOf(variations) : undefined
}

const toItemRow = (item: CatalogItem, values: ItemFormValues) => ({
  ...toItemFields(values),
  price:
    values.variations.length > 1
      ? findDefault(values.variations)!.price || item.price
      : (parseAmount(values.price) ?? 0),
})

/** The changes since the form was `opened`. A picture already has its public address. */
export function toItemEdit(item: CatalogItem, opened: ItemFormValues, values: ItemFormValues): ItemEdit {
  const { loaded, changed } = changesBetween(toItemRow(item, opened), toItemRow(item, values))
  const lead = findDefault(values.variations)
  // The item's price follows the default variation's, whose own edit tells of changes by others.
  if (lead) delete loaded.price
  const stock_quantity = findNewStock(opened, values)
  const inputs = values.variations.map((draft) => ({ draft, input: toVariationInput(draft) }))
  return {
    loaded,
    changed: {
      ...changed,
      ...(stock_quantity !== undefined && { stock_quantity }),
      // An older item's own recipe is shown as its only variation's. Left there, a removed one would come back.
      ...(item.recipe_id && inputs.length === 1 && lead!.recipesBefore && { recipe_id: null }),
    },
    variations: toVariationLists(item, opened, values),
    recipes: inputs.flatMap(({ draft, input }) =>
      input.recipes
        ? {
            variationId: draft.id,
            loaded: toRecipeLinkSelection(draft.recipesBefore),
            changed: toRecipeLinkSelection(input.recipes),
          }
        : [],
    ),
    stockMoves: inputs.flatMap(({ draft, input }) =>
      (input.stock_moves ?? []).map((move) => ({
        ...move,
        variationId: draft.id,
        locationId: draft.location_id,
      })),
    ),
  }
}
