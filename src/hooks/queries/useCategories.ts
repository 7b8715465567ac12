/*
 * Reads categories as a list, as a hierarchy, as the children of one parent, and one at a time.
 * The list goes through readCatalogList, which gets the scope, the cache key and the service call
 * to use; the hierarchy and the children ask the service directly. These three put the location
 * into their keys, so another location gets entries of its own. Single records and their details
 * come from accessors built at the end.
 */
import { useQuery } from '@tanstack/react-query'

import {
  getCategories,
  getCategoriesWithCounts,
  getCategoryById,
  getCategoryDetails,
  type CategoryWithCounts,
} from '@/services/domain/pos-service/categories'
import { withDescendants } from '@/services/domain/pos-service/category-tree'
import { queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Category } from '@/types/catalog'

import { readCatalogList, useCatalogScope, wasChanged } from './catalog-list'
import { createRecordAccessors } from './record-accessors'

/**
 * The counts are optional in the type because the same hook also returns rows read without them.
 */
type ListedCategory = Category & Partial<CategoryWithCounts>

interface CategoryListOptions {
  includeInactive?: boolean
  /** A flat list with counts; without them a tree. */
  withCounts?: boolean
  locationId?: string | null
  enabled?: boolean
}

export function useCategories({
  includeInactive = false,
  withCounts = false,
  locationId: chosenLocationId,
  enabled = true,
}: CategoryListOptions = {}) {
  const scope = useCatalogScope(chosenLocationId)
  const { locationId } = scope
  // The two shapes need separate keys: a screen that expects a tree would otherwise be handed the
  // flat rows with counts.
  const queryKey = withCounts
    ? queryKeys.categories.withCounts(locationId, includeInactive)
    : queryKeys.categories.list({ includeInactive, locationId })
  // With counts, every mount reads again however fresh the entry is; without them wasChanged
  // decides.
  return useQuery({
    ...queryConfigs.static,
    refetchOnMount: withCounts ? 'always' : wasChanged,
    queryKey,
    // Only the plain list of active categories is marked as part of the snapshot. Asking for
    // counts or for inactive categories turns that off.
    queryFn: () =>
      readCatalogList<ListedCategory>({
        scope,
        queryKey,
        isInSnapshot: !withCounts && !includeInactive,
        fromService: () =>
          withCounts
            ? getCategoriesWithCounts(includeInactive, locationId)
            : getCategories(includeInactive, locationId),
      }),
    enabled,
  })
}

export function useCategoryHierarchy(includeInactive = false) {
  const { locationId } = useCatalogScope()
  return useQuery({
    ...queryConfigs.static,
    queryKey: queryKeys.categories.hierarchy(locationId),
    queryFn: () => getCategories(includeInactive, locationId),
  })
}

/**
 * Does not read while the parent is null, undefined or empty.
 */
export function useSubcategories(parentId?: string | null, enabled = true) {
  const { locationId } = useCatalogScope()
  return useQuery({
    ...queryConfigs.static,
    queryKey: queryKeys.categories.subcategories(parentId, locationId),
    // The filter keeps direct children only. If A holds B and B holds C, asking for A gives B,
    // because the parent_id of C is B.
    queryFn: async () =>
      withDescendants(await getCategories(false, locationId)).filter(
        (category) => category.parent_id === parentId,
      ),
    enabled: enabled && Boolean(parentId),
  })
}

export const {
  useRecord: useCategory,
  useDetails: useCategoryDetails,
  usePrefetchRecord: usePrefetchCategory,
  usePrefetchDetails: usePrefetchCategoryDetails,
} = createRecordAccessors({
  keyOf: queryKeys.categories.detail,
  getRecord: getCategoryById,
  async getDetails(id) {
    const details = await getCategoryDetails(id)
    // The service could read nothing. Such an answer must not replace what is shown.
    if (!details.category) throw new Error('Category details are unavailable')
    return details
  },
  // Details that arrive without their category do not count as complete.
  isComplete: ({ category }) => Boolean(category),
})
