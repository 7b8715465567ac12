import { dataOf } from '@/services/domain/shared/copies'
import { followChanges } from '@/services/platform/change-feed'
import { idsPerRequest, readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { Recipe } from '@/types/catalog'
import { logFailure } from '@/utils/errors'
import { roundToCents } from '@/utils/money'

import { getRecipes } from './recipes'

/** By recipe, what its components cost. More ids than an address holds are read as all of the account's. */
async function readComponentCosts(recipeIds: string[]): Promise<Map<string, number>> {
  const components = await readAllPages(() => {
    const all = supabase
      .from('pos_recipe_components')
      .select('id, recipe_id, quantity_required, item:pos_storage_items(cost_per_unit)')
    return recipeIds.length > idsPerRequest ? all : all.in('recipe_id', recipeIds)
  })
  const costs = new Map<string, number>()
  for (const { recipe_id, quantity_required, item } of dataOf(
    components,
    'Error fetching recipe components:',
  )) {
    costs.set(recipe_id, (costs.get(recipe_id) ?? 0) + quantity_required * (item?.cost_per_unit ?? 0))
  }
  return costs
}

/** The active recipes by name, each at the cost of its components in place of its stored one. */
export const loadRecipes = (userId: string): Promise<Recipe[]> =>
  logFailure('Error loading recipes:', async () => {
    const recipes = await getRecipes(userId)
    if (recipes.length === 0) return []
    const costs = await readComponentCosts(recipes.map(({ id }) => id))
    return recipes.map((recipe) => ({ ...recipe, cost: roundToCents(costs.get(recipe.id) ?? 0) }))
  })

/** Tells of every change that `loadRecipes` would show. Gives the function that ends this. */
export function followRecipes(userId: string, onChange: () => unknown): () => void {
  const filter = `user_id=eq.${userId}`
  return followChanges({
    name: `recipe-management-live-${userId}`,
    tables: [
      { table: 'pos_recipes', filter },
      { table: 'pos_recipe_components', filter },
      { table: 'pos_storage_items', filter },
    ],
    collectMs: 120,
    onBurst: onChange,
  })
}
