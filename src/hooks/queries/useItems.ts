/*
 * Reads items as a full list, as deactivated items, as a single record, by barcode and in pages.
 * The full list goes through the shared catalog reader, while the paged one asks the service
 * directly; both apply the search text here, after the read. Except for the single record, the
 * keys contain the location, so a change of location leads to a separate cache entry.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'

import {
  findItemByBarcode,
  getItemById,
  getItems,
  listDeactivatedItems,
} from '@/services/domain/pos-service/items'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { CatalogItem } from '@/types/catalog'
import { filterItemsBySearchQuery } from '@/utils/item-search'

import { pageOf, PREFETCHED_RECORD_MS, readCatalogList, useCatalogScope, wasChanged } from './catalog-list'

interface ItemFilters {
  categoryId?: string | null
  includeInactive?: boolean
  searchQuery?: string
  locationId?: string | null
}

/** Notes a read of this list alone. After a read of the whole catalog, its publication does the same. */
function recordItemsRead(count: number) {
  const { setItemsCount, updateLastSync } = usePOSDataStore.getState()
  setItemsCount(count)
  updateLastSync('items')
}

export function useItems({
  categoryId,
  includeInactive = false,
  searchQuery: typedQuery,
  locationId: chosenLocationId,
  enabled = true,
}: ItemFilters & { enabled?: boolean } = {}) {
  const scope = useCatalogScope(chosenLocationId)
  const { locationId } = scope
  // Blank text counts as no search, and outer spaces are ignored: " tea " and "tea" share one
  // cache entry.
  const searchQuery = typedQuery?.trim() || undefined
  const queryKey = queryKeys.items.list({
    categoryId: categoryId ?? undefined,
    includeInactive,
    searchQuery,
    locationId,
  })
  const readItems = async () => {
    const items = await getItems(categoryId, includeInactive, locationId)
    // An empty answer is not recorded, so the stored count and sync time stay as they were.
    if (items.length) recordItemsRead(items.length)
    return items
  }
  return useQuery({
    ...queryConfigs.semiStatic,
    // A function, so the store is asked each time React Query judges the age. The list holds for
    // ten minutes while the store calls items fresh; otherwise it is old at once.
    staleTime: () => (usePOSDataStore.getState().getDataFreshness('items') === 'fresh' ? 600_000 : 0),
    refetchOnMount: wasChanged,
    refetchOnReconnect: false,
    queryKey,
    queryFn: async () => {
      const items = await readCatalogList({
        scope,
        queryKey,
        isInSnapshot: !includeInactive,
        fromService: readItems,
      })
      // Filtered only after the read, so the count noted by `readItems` is that of the list before
      // the search.
      return filterItemsBySearchQuery(items, searchQuery)
    },
    enabled,
  })
}

const withoutActive = (items: CatalogItem[]) => items.filter(({ is_active }) => !is_active)

export function useDeactivatedItems(enabled: boolean) {
  const { locationId } = useCatalogScope()
  return useQuery({
    queryKey: queryKeys.items.list({ onlyInactive: true, locationId }),
    queryFn: () => listDeactivatedItems(locationId),
    // An item that was just activated stays in the cache until the next read.
    select: withoutActive,
    retry: false,
    enabled,
  })
}

/**
 * Shared by `useItem` and the prefetch, so that what one has loaded the other finds under the same
 * key.
 */
const itemQuery = (id: string) => ({
  queryKey: queryKeys.items.detail(id),
  queryFn: () => getItemById(id),
})

export const useItem = (id: string, { enabled = true } = {}) =>
  useQuery({ ...queryConfigs.semiStatic, ...itemQuery(id), enabled: enabled && Boolean(id) })

/**
 * A record younger than this limit is not fetched again, so repeated calls for one item cost
 * nothing. The function lives outside the hook and keeps its identity between renders.
 */
const prefetchItem = (id: string) =>
  void queryClient.prefetchQuery({ ...itemQuery(id), staleTime: PREFETCHED_RECORD_MS })

export const usePrefetchItem = () => prefetchItem

export function useItemByBarcode(barcode: string, enabled = true) {
  const { locationId } = useCatalogScope()
  return useQuery({
    ...queryConfigs.static,
    queryKey: queryKeys.items.byBarcode(barcode, locationId),
    queryFn: () => findItemByBarcode(barcode),
    enabled: enabled && barcode.trim() !== '',
  })
}

export function useInfiniteItems({
  categoryId,
  includeInactive = false,
  searchQuery: typedQuery,
  locationId: chosenLocationId,
}: ItemFilters = {}) {
  const { locationId } = useCatalogScope(chosenLocationId)
  const searchQuery = typedQuery?.trim() || undefined
  return useInfiniteQuery({
    queryKey: queryKeys.items.list({ categoryId, includeInactive, searchQuery, locationId, infinite: true }),
    // Each page reads the list anew, filters it and then cuts out its part. The cursor therefore
    // applies to the matching items, not to all items, and starts at 0.
    queryFn: async ({ pageParam }) => {
      const items = await getItems(categoryId, includeInactive, locationId)
      const { rows, nextCursor } = pageOf(filterItemsBySearchQuery(items, searchQuery), pageParam)
      return { items: rows, nextCursor }
    },
    initialPageParam: 0,
    // React Query takes an undefined or null cursor as the end of the list.
    getNextPageParam: ({ nextCursor }) => nextCursor,
    staleTime: 180_000,
  })
}
