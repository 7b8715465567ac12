import { calculateRecipeCostEstimate, type RecipeSelection } from '@/services/domain/pos-service/recipe-cost'
import type { VariationInput } from '@/services/domain/pos-service/variations'
import { randomUUID } from '@/services/platform/device/random'
import type { ItemVariation, Recipe, VariationRecipeLink } from '@/types/catalog'
import type { StockAdjustment } from '@/types/stock'
import type { VariationDraft } from '@/types/variation-draft'

export type { VariationDraft }

/** Makes the id: call it once for an opened form. */
export const newVariationDraft = (fields: Partial<VariationDraft> = {}): VariationDraft => ({
  id: randomUUID(),
  item_id: '',
  name: 'Regular',
  price: 0,
  stock_quantity: 0,
  is_default: false,
  is_active: true,
  track_stock: true,
  recipes: [],
  ...fields,
  isNew: true,
})

/** A stored variation, untouched. Rows of the device may carry their flags as 0 and 1. */
export const toVariationDraft = (row: ItemVariation): VariationDraft => ({
  ...row,
  is_default: Boolean(row.is_default),
  is_active: Boolean(row.is_active ?? true),
  track_stock: Boolean(row.track_stock ?? true),
})

/** The fields to store. Stock and recipe links are included only if the user changed them. */
export function toVariationInput(draft: VariationDraft): VariationInput {
  const { isNew, stockChange, recipesBefore, stock_quantity, recipes, ...row } = draft
  const input: VariationInput = { ...row }
  if (isNew) input.stock_quantity = draft.track_stock ? (stock_quantity ?? 0) : 0
  else if (draft.track_stock && stockChange === 'counted') input.stock_quantity = stock_quantity ?? 0
  else if (draft.track_stock && Array.isArray(stockChange)) input.stock_moves = stockChange
  if (recipesBefore || (isNew && recipes?.length)) input.recipes = recipes ?? []
  return input
}

// Stock

type Stocked = Pick<VariationDraft, 'stock_quantity' | 'stockChange'>

export const withStockCount = <Draft extends Stocked>(draft: Draft, quantity: number): Draft => ({
  ...draft,
  stock_quantity: quantity,
  stockChange: 'counted',
})

/**
 * "5 received" is saved as +5 and not as the new total: other registers go on selling while the form is open. For the
 * same reason a count is saved with its time. It replaces earlier changes.
 */
export function withStockAdjustment<Draft extends Stocked>(draft: Draft, adjustment: StockAdjustment): Draft {
  const { adjustmentType: type, newQuantity, previousQuantity, timestamp } = adjustment
  if (draft.stockChange === 'counted') return withStockCount(draft, newQuantity)
  const shown = { ...draft, stock_quantity: newQuantity }
  const id = randomUUID()
  if (type === 'recount')
    return { ...shown, stockChange: [{ id, type, counted: newQuantity, at: timestamp }] }
  const by = newQuantity - previousQuantity
  return by ? { ...shown, stockChange: [...(draft.stockChange ?? []), { id, type, by }] } : shown
}

/**
 * Adds what others have sold or received since. A count that is saved as it is shown does not change, nor does a
 * stock that is no longer tracked.
 */
export const withChangeElsewhere = <Draft extends Stocked>(draft: Draft, by: number): Draft =>
  by === 0 || draft.stock_quantity === undefined || draft.stockChange === 'counted'
    ? draft
    : { ...draft, stock_quantity: draft.stock_quantity + by }

/** Tracking begins with a count of what the form shows: the backend ignores moves of an untracked stock. */
export function withTracking(draft: VariationDraft, track_stock: boolean): VariationDraft {
  if (!track_stock) return { ...draft, track_stock, stock_quantity: undefined, stockChange: undefined }
  return draft.track_stock ? draft : withStockCount({ ...draft, track_stock }, draft.stock_quantity ?? 0)
}

// Recipes

export const serializeRecipeSelections = (selections: readonly RecipeSelection[]): string =>
  selections
    .map(({ recipe, quantity }) => `${recipe.id}:${quantity}`)
    .sort()
    .join('|')

export interface RecipeCosting {
  enabled: boolean
  selections: RecipeSelection[]
}

const toLinks = (selections: readonly RecipeSelection[]): VariationRecipeLink[] =>
  selections.map(({ recipe, quantity }) => ({
    recipe_id: recipe.id,
    quantity_used: quantity,
    recipe: recipe as Recipe,
  }))

/** Links count as changed only when they differ from those that the user was `shown`. */
export function withRecipeCosting(
  draft: VariationDraft,
  { enabled, selections }: RecipeCosting,
  shown: readonly RecipeSelection[],
): VariationDraft {
  const linked = enabled ? selections : []
  const isChanged = serializeRecipeSelections(linked) !== serializeRecipeSelections(shown)
  const recipesBefore = draft.recipesBefore ?? toLinks(shown)
  return {
    ...draft,
    ...(enabled && { cost_price: calculateRecipeCostEstimate(linked) }),
    ...(isChanged && { recipesBefore, recipe_id: linked[0]?.recipe.id ?? null }),
    cost_mode: enabled ? 'auto_recipe' : 'manual_override',
    recipes: toLinks(linked),
  }
}

// What the user changed

const EDITED = [
  'id',
  'name',
  'price',
  'cost_price',
  'barcode',
  'expiry_date',
  'unit_id',
  'track_stock',
  'is_default',
  'is_active',
] as (keyof VariationDraft)[]

const isVariationChanged = (loaded: VariationDraft, draft: VariationDraft) =>
  Boolean(draft.stockChange || draft.recipesBefore) ||
  EDITED.some((field) => (loaded[field] ?? '') !== (draft[field] ?? ''))

export const haveVariationsChanged = (loaded: readonly VariationDraft[], drafts: readonly VariationDraft[]) =>
  loaded.length !== drafts.length || loaded.some((row, index) => isVariationChanged(row, drafts[index]!))
