import { useQuery } from '@tanstack/react-query'

import {
  getCategories,
  getCategoriesWithCounts,
  getCategoryById,
  getCategoryDetails,
  type CategoryDetails,
  type CategoryWithCounts,
} from '@/services/domain/pos-service/categories'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Category } from '@/types/catalog'

import { PREFETCHED_DETAILS_MS, PREFETCHED_RECORD_MS, readCatalogList, useCatalogScope } from './catalog-list'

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
  locationId: givenLocationId,
  enabled = true,
}: CategoryListOptions = {}) {
  const scope = useCatalogScope(givenLocationId)
  const { locationId } = scope
  const queryKey = withCounts
    ? queryKeys.categories.withCounts(locationId)
    : queryKeys.categories.list({ includeInactive, locationId })
  return useQuery({
    ...queryConfigs.static,
    queryKey,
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

const withDescendants = (tree: Category[]): Category[] =>
  tree.flatMap((category) => [category, ...withDescendants(category.subcategories ?? [])])

export function useSubcategories(parentId?: string | null, enabled = true) {
  const { locationId } = useCatalogScope()
  return useQuery({
    ...queryConfigs.static,
    queryKey: queryKeys.categories.subcategories(parentId, locationId),
    queryFn: async () =>
      withDescendants(await getCategories(false, locationId)).filter(
        (category) => category.parent_id === parentId,
      ),
    enabled: enabled && Boolean(parentId),
  })
}

const categoryQuery = (id: string) => ({
  queryKey: queryKeys.categories.detail(id),
  queryFn: () => getCategoryById(id),
})

export const useCategory = (id: string, { enabled = true } = {}) =>
  useQuery({ ...queryConfigs.static, ...categoryQuery(id), enabled: enabled && Boolean(id) })

/**
 * Details have an entry of their own below the record's: an edit writes the plain record there, and a screen
 * that took it for details would show a full category as empty.
 */
const detailsQuery = (id: string) => ({
  queryKey: [...queryKeys.categories.detail(id), 'details'] as const,
  async queryFn() {
    const details = await getCategoryDetails(id)
    // What the service answers when it could read nothing must not replace what is shown.
    if (!details.category) throw new Error('Category details are unavailable')
    return details
  },
})

interface DetailsOptions {
  staleTime?: number
  initialData?: CategoryDetails
}

export const useCategoryDetails = (
  id: string,
  enabled = true,
  { staleTime, initialData }: DetailsOptions = {},
) =>
  useQuery({
    ...queryConfigs.semiStatic,
    ...detailsQuery(id),
    staleTime: staleTime || queryConfigs.semiStatic.staleTime,
    initialData: initialData?.category ? initialData : undefined,
    enabled: enabled && Boolean(id),
  })

const prefetchDetails = (id: string) =>
  void queryClient.prefetchQuery({ ...detailsQuery(id), staleTime: PREFETCHED_DETAILS_MS })

export const usePrefetchCategoryDetails = () => prefetchDetails

const prefetchCategory = (id: string) =>
  void queryClient.prefetchQuery({ ...categoryQuery(id), staleTime: PREFETCHED_RECORD_MS })

export const usePrefetchCategory = () => prefetchCategory
