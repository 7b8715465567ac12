/*
 * Reads discounts through React Query. The active list of a location goes through the shared
 * catalog reader, while a single discount is fetched straight from the service. Both take their
 * cache keys from the shared key registry.
 */
import { useQuery } from '@tanstack/react-query'

import { discountService } from '@/services/domain/discount-service'
import { queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { readCatalogList, useCatalogScope, wasChanged } from './catalog-list'

/** The active discounts of the location. */
export function useDiscounts(enabled = true, chosenLocationId?: string | null) {
  const scope = useCatalogScope(chosenLocationId)
  const queryKey = queryKeys.discounts.active(scope.locationId)
  return useQuery({
    ...queryConfigs.semiStatic,
    refetchOnMount: wasChanged,
    queryKey,
    queryFn: () =>
      readCatalogList({
        scope,
        queryKey,
        isInSnapshot: true,
        fromService: () => discountService.getAllDiscounts(scope.locationId),
      }),
    enabled,
  })
}

/**
 * An empty id leaves the query disabled, whatever `enabled` says, so the service is not asked for
 * a record without an id.
 */
export const useDiscountDetails = (id: string, enabled = true) =>
  useQuery({
    ...queryConfigs.semiStatic,
    queryKey: queryKeys.discounts.detail(id),
    queryFn: () => discountService.getDiscountById(id),
    enabled: enabled && Boolean(id),
  })
