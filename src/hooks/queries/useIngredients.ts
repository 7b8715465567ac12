import { useQuery } from '@tanstack/react-query'

import {
  adjustIngredientStock,
  createIngredient,
  type Ingredient,
  listIngredients,
  listMovements,
} from '@/services/domain/ingredient-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { showInLists } from './shown-lists'
import { useWrite } from './useWrite'

const { ingredients, variations } = queryKeys

export const useIngredients = () =>
  useQuery({ queryKey: ingredients.list(), queryFn: listIngredients, retry: false })

export const useIngredientMovements = () =>
  useQuery({ queryKey: ingredients.list({ movements: true }), queryFn: listMovements, retry: false })

const afterChange = {
  // Variations offer them as recipes.
  refresh: [ingredients.all(), variations.all()],
  // Only the answer may have been lost: what was stored must show, or it would be entered a second time.
  onFailed: () => void queryClient.invalidateQueries({ queryKey: ingredients.all() }),
}

export const useCreateIngredient = () =>
  useWrite({
    write: createIngredient,
    onDone: (made) => made && showInLists(ingredients.lists(), made),
    ...afterChange,
  })

export const useAdjustIngredientStock = () =>
  useWrite({
    write: adjustIngredientStock,
    // Whoever still sees the old stock takes it off again.
    onDone: (current_stock, { recipeId }) =>
      queryClient.setQueryData<Ingredient[]>(ingredients.list(), (list) =>
        list?.map((one) => (one.id === recipeId ? { ...one, current_stock } : one)),
      ),
    ...afterChange,
  })
