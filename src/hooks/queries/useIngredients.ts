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
  // After a lost answer the record may be stored: it must show, or it is entered a second time.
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
    // Shown at once: a user who still sees the old stock would change it again.
    onDone: (current_stock, { recipeId }) =>
      queryClient.setQueryData<Ingredient[]>(ingredients.list(), (list) =>
        list?.map((one) => (one.id === recipeId ? { ...one, current_stock } : one)),
      ),
    ...afterChange,
  })
