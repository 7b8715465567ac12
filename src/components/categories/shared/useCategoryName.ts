import { usePreloadedCategories } from '@/hooks/queries/usePreloadedCatalog'
import { withDescendants } from '@/services/domain/pos-service/category-tree'

/** The present name of an active category, however deep it lies. */
export function useCategoryName(id?: string | null): string | undefined {
  const tree = usePreloadedCategories().data
  return id ? withDescendants(tree).find((category) => category.id === id)?.name : undefined
}
