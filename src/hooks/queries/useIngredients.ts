import { useQuery } from '@tanstack/react-query'

import {
  adjustIngredientStock,
  createIngredient,
  listIngredients,
  listMovements,
} from '@/services/domain/ingredient-service'
import { queryKeys } from '@/services/platform/query-keys'

import { useWrite } from './useWrite'

const { ingredients, variations } = queryKeys

export const useIngredients = () =>
  useQuery({ queryKey: ingredients.list(), queryFn: listIngredients, retry: false })

export const useIngredientMovements = () =>
  useQuery({ queryKey: ingredients.list({ movements: true }), queryFn: listMovements, retry: false })

/** Variations offer them as recipes. */
const refresh = [ingredients.all(), variations.all()]

export const useCreateIngredient = () => useWrite({ write: createIngredient, refresh })

export const useAdjustIngredientStock = () => useWrite({ write: adjustIngredientStock, refresh })
