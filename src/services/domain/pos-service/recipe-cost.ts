/*
 * Works out what the recipes chosen for a dish cost, and whether its stored cost is that estimate
 * or was set by hand. Selections are first narrowed to those with a recipe id and a positive
 * quantity, and each of these adds its share of the recipe's cost. For a variation, its links
 * become selections, these give the estimate, and the estimate decides the mode if none is stored.
 */
import type { CostMode, ItemVariation, Recipe } from '@/types/catalog'
import { roundToCents } from '@/utils/money'

/** A recipe that was chosen in an editor. */
export interface RecipeSelection {
  recipe: Pick<Recipe, 'id' | 'cost'> & Partial<Recipe>
  quantity: number
}

type CostedVariation = Partial<Pick<ItemVariation, 'cost_mode' | 'cost_price' | 'recipes'>>

export function normalizeRecipeSelections(selections: unknown): RecipeSelection[] {
  if (!Array.isArray(selections)) return []
  return (selections as Partial<RecipeSelection>[]).flatMap(({ recipe, quantity }) => {
    // A quantity that is no number becomes NaN, which fails the comparison below, so its selection
    // is dropped.
    const used = Number(quantity ?? 0)
    return recipe?.id && used > 0 ? [{ recipe, quantity: used }] : []
  })
}

/** A recipe's cost is that of its whole quantity. */
export const calculateRecipeCostEstimate = (selections: unknown): number =>
  roundToCents(
    normalizeRecipeSelections(selections).reduce((sum, { recipe, quantity }) => {
      // A missing quantity counts as 1. One of 0 or less adds nothing, which avoids a division by
      // zero. Using 2 of a recipe that costs 10 for 4 adds 5.
      const whole = Number(recipe.quantity ?? 1)
      return whole > 0 ? sum + (Number(recipe.cost ?? 0) / whole) * quantity : sum
    }, 0),
  )

/** Older variations have no stored mode: theirs follows from whether the cost is what the recipes cost. */
export function inferVariationCostMode(variation: CostedVariation, estimate: number): CostMode {
  if (variation.cost_mode) return variation.cost_mode
  // Without the check of the length, a variation with no recipes and a cost of 0 would equal its
  // estimate of 0 and pass for automatic.
  const isEstimate =
    Boolean(variation.recipes?.length) && Math.abs(Number(variation.cost_price ?? 0) - estimate) < 0.01
  return isEstimate ? 'auto_recipe' : 'manual_override'
}

export const variationToRecipeSelections = ({ recipes }: CostedVariation): RecipeSelection[] =>
  (recipes ?? []).flatMap(({ recipe, quantity_used }) =>
    recipe ? [{ recipe, quantity: quantity_used }] : [],
  )

export const resolveVariationCostMode = (variation: CostedVariation): CostMode =>
  inferVariationCostMode(variation, calculateRecipeCostEstimate(variationToRecipeSelections(variation)))

const costSources = new Map([
  ['auto_recipe', { label: 'Recipe cost', short: 'Recipe' }],
  ['manual_override', { label: 'Manual cost', short: 'Manual' }],
])

/**
 * A mode that is not in the map is shown as it is.
 */
export const getCostSourceLabel = (mode: string): string => costSources.get(mode)?.label ?? mode
export const getCostSourceShortLabel = (mode: string): string => costSources.get(mode)?.short ?? mode
