import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'

import { followRecipes } from '@/services/domain/pos-service/recipe-feed'
import {
  normalizeRecipeSelections,
  type RecipeSelection,
  variationToRecipeSelections,
} from '@/services/domain/pos-service/recipe-cost'
import { findRecipe, getRecipes, getVariationRecipes } from '@/services/domain/pos-service/recipes'
import { queryKeys } from '@/services/platform/query-keys'
import { useAuthStore } from '@/store/useAuthStore'
import type { VariationDraft } from '@/types/variation-draft'

/** The recipes that can be linked, kept current while the caller is mounted. */
export function useCostedRecipes() {
  const userId = useAuthStore((state) => state.user?.id)
  const query = useQuery({
    queryKey: queryKeys.variations.linkableRecipes(userId),
    queryFn: () => getRecipes(userId!),
    enabled: Boolean(userId),
    retry: false,
  })
  const { refetch } = query
  useEffect(() => (userId ? followRecipes(userId, refetch) : undefined), [userId, refetch])
  return query
}

/** Undefined until it is loaded. */
export const useRecipe = (id?: string | null) =>
  useQuery({
    queryKey: queryKeys.variations.recipe(id),
    queryFn: () => findRecipe(id!),
    enabled: Boolean(id),
  }).data

/**
 * The recipes of a variation: as changed in the form, else as the backend has them. Null until they are loaded, which is
 * not the same as none.
 */
export function useRecipeLinks(variation: VariationDraft): RecipeSelection[] | null {
  const isOwn = Boolean(variation.isNew || variation.recipesBefore)
  const stored = useQuery({
    queryKey: queryKeys.variations.recipeLinks(variation.id),
    queryFn: () => getVariationRecipes(variation.id),
    enabled: !isOwn,
    // The item's save changes them: an earlier answer must not be shown.
    gcTime: 0,
  })
  const read = isOwn ? undefined : stored.data
  const recipes = read ?? variation.recipes
  if (!recipes || !(isOwn || read || recipes.length)) return null
  return normalizeRecipeSelections(variationToRecipeSelections({ recipes }))
}
