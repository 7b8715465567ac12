import { useQuery } from '@tanstack/react-query'

import {
  adjustIngredientStock,
  createIngredient,
  listIngredients,
  listMovements,
} from '@/services/domain/ingredient-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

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

export const useCreateIngredient = () => useWrite({ write: createIngredient, ...afterChange })

export const useAdjustIngredientStock = () => useWrite({ write: adjustIngredientStock, ...afterChange })
