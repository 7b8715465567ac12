/*
 * Checks the estimate for a list of chosen recipes and the cost mode that follows from it, on
 * plain objects alone. The mode cases run through the estimate too, because a stored cost price is
 * compared with it.
 */
import type { ItemVariation, Recipe } from '@/types/catalog'

import { calculateRecipeCostEstimate, resolveVariationCostMode } from './recipe-cost'

const aRecipe = (cost: number, quantity = 1): Recipe => ({
  id: `recipe-${cost}`,
  name: 'Dough',
  cost,
  quantity,
  user_id: 'owner',
  is_active: true,
})

test('a dish costs its share of what was bought, and nothing of what is not used', () => {
  // 9000 / 3 * 1 gives 3000 and 2.5 / 1 * 3 gives 7.5; the other two are dropped for their
  // quantity of 0 and their missing recipe.
  const selections = [
    { recipe: aRecipe(9000, 3), quantity: 1 },
    { recipe: aRecipe(2.5), quantity: 3 },
    { recipe: aRecipe(1.2), quantity: 0 },
    { recipe: null, quantity: 2 },
  ]
  expect(calculateRecipeCostEstimate(selections)).toBe(3007.5)
  expect(calculateRecipeCostEstimate(undefined)).toBe(0)
})

/**
 * The estimate is 2.5 * 3 = 7.5: a price of 7.505 lies within the margin of 0.01, and 7.52 does
 * not.
 */
const recipes = [{ recipe_id: 'recipe-2.5', quantity_used: 3, recipe: aRecipe(2.5) }]

test.each<{ why: string; variation: Partial<ItemVariation>; mode: string }>([
  {
    why: 'a stored mode stands',
    variation: { cost_mode: 'manual_override', cost_price: 7.5, recipes },
    mode: 'manual_override',
  },
  { why: 'the cost is the estimate', variation: { cost_price: 7.505, recipes }, mode: 'auto_recipe' },
  { why: 'the cost differs by cents', variation: { cost_price: 7.52, recipes }, mode: 'manual_override' },
  { why: 'there is no recipe', variation: { cost_price: 0, recipes: [] }, mode: 'manual_override' },
])('cost mode $mode: $why', ({ variation, mode }) => {
  expect(resolveVariationCostMode(variation)).toBe(mode)
})
