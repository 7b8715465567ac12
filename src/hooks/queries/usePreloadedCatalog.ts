import type { QueryKey, UseQueryResult } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'

import { deviceEvents, type DeviceEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { BusinessProfile } from '@/types/profile'
import { filterItemsBySearchQuery } from '@/utils/item-search'

import { useCategories } from './useCategories'
import { useDepartments } from './useDepartments'
import { useDiscounts } from './useDiscounts'
import { useItems } from './useItems'
import { useSystemUnits, useUnits } from './useUnits'

const useIsInitialDataLoaded = () => usePOSDataStore((state) => state.isInitialDataLoaded)
const useSignedInUserId = () => useAuthStore((state) => state.user?.id)

const NO_ROWS: never[] = []

/**
 * The start-up puts the catalog into the very entries that these queries read, so a screen has rows at once.
 * Until it has, the queries wait, and a screen without rows is loading rather than empty.
 */
function preloaded<Row>(query: UseQueryResult<Row[]>, isInitialDataLoaded: boolean) {
  const data: Row[] = query.data ?? NO_ROWS
  const isCached = data.length > 0 && !query.isFetchedAfterMount
  return {
    ...query,
    data,
    isLoading: query.isLoading || (!data.length && !isInitialDataLoaded),
    /** The rows were there before the screen asked for them. */
    isCached,
    isUsingPreloadedData: isCached && isInitialDataLoaded,
  }
}

interface ListOptions {
  includeInactive?: boolean
  withCounts?: boolean
}

export function usePreloadedCategories(options: ListOptions = {}) {
  const enabled = useIsInitialDataLoaded()
  return preloaded(useCategories({ ...options, enabled }), enabled)
}

export function usePreloadedDepartments(options: ListOptions = {}) {
  const enabled = useIsInitialDataLoaded()
  return preloaded(useDepartments({ ...options, enabled }), enabled)
}

export function usePreloadedDiscounts() {
  const enabled = useIsInitialDataLoaded()
  return preloaded(useDiscounts(enabled), enabled)
}

interface ItemOptions {
  categoryId?: string | null
  includeInactive?: boolean
  searchQuery?: string
}

export function usePreloadedItems({ categoryId, includeInactive, searchQuery = '' }: ItemOptions = {}) {
  const enabled = useIsInitialDataLoaded()
  const locationId = useCurrentLocation()?.id
  const items = preloaded(useItems({ categoryId, includeInactive, enabled }), enabled)
  const hasRows = items.data.length > 0
  useEffect(() => {
    if (!categoryId) return
    console.log('[usePreloadedItems] Filtered request:', { categoryId, isCached: hasRows, locationId })
  }, [categoryId, hasRows, locationId])
  const query = searchQuery.trim()
  const data = useMemo(() => filterItemsBySearchQuery(items.data, query), [items.data, query])
  return { ...items, data }
}

interface UnitOptions {
  userId?: string
  category?: string
  includeInactive?: boolean
}

export function usePreloadedUnits({ userId, ...filters }: UnitOptions = {}) {
  const signedInUserId = useSignedInUserId()
  const enabled = useIsInitialDataLoaded()
  const units = useUnits({ ...filters, userId: userId || signedInUserId, enabled })
  return { ...preloaded(units, enabled), isLoading: units.isLoading }
}

export function usePreloadedSystemUnits() {
  const enabled = useIsInitialDataLoaded()
  const units = useSystemUnits(enabled)
  return { ...preloaded(units, enabled), isLoading: units.isLoading }
}

export function usePreloadedProfile() {
  'use no memo' // the compiler would keep the first look into the cache
  const userId = useSignedInUserId()
  const isInitialDataLoaded = useIsInitialDataLoaded()
  const data = queryClient.getQueryData<BusinessProfile>(['profile', userId])
  const isCached = Boolean(data)
  return {
    data,
    isLoading: !isCached && !isInitialDataLoaded,
    isCached,
    isUsingPreloadedData: isCached && isInitialDataLoaded,
  }
}

const isInCache = (queryKey: QueryKey) => queryClient.getQueryData(queryKey) !== undefined

/** What the start-up has put into the cache, be it an empty list. */
export function usePreloadStatus() {
  'use no memo' // as above
  const locationId = useCurrentLocation()?.id
  const userId = useSignedInUserId()
  const isInitialDataLoaded = useIsInitialDataLoaded()
  const found = {
    items: isInCache(queryKeys.items.list({ includeInactive: false, locationId })),
    categories: isInCache(queryKeys.categories.list({ includeInactive: false, locationId })),
    units: isInCache(queryKeys.units.list({ userId, includeInactive: false })),
    systemUnits: isInCache(queryKeys.units.system()),
    discounts: isInCache(queryKeys.discounts.active(locationId)),
  }
  return { ...found, allLoaded: Object.values(found).every(Boolean), isInitialDataLoaded }
}

const refresh = (queryKey: QueryKey) => queryClient.invalidateQueries({ queryKey })
const refreshItems = () => refresh(queryKeys.items.all())
const refreshCategories = () => refresh(queryKeys.categories.all())
const refreshUnits = () => refresh(queryKeys.units.all(useAuthStore.getState().user?.id))
const refreshDiscounts = () => refresh(queryKeys.discounts.all())

const refreshers = {
  refreshAll: async () => {
    await Promise.all([refreshItems(), refreshCategories(), refreshUnits(), refreshDiscounts()])
  },
  refreshItems: () => void refreshItems(),
  refreshCategories: () => void refreshCategories(),
  refreshUnits: () => void refreshUnits(),
  refreshDiscounts: () => void refreshDiscounts(),
}

export const useRefreshPreloadedData = () => refreshers

function getStats() {
  const queries = queryClient.getQueryCache().getAll()
  const withStatus = (status: string) => queries.filter((query) => query.state.status === status).length
  return {
    totalQueries: queries.length,
    activeQueries: queries.filter((query) => query.getObserversCount() > 0).length,
    staleQueries: queries.filter((query) => query.isStale()).length,
    errorQueries: withStatus('error'),
    loadingQueries: withStatus('pending'),
    successQueries: withStatus('success'),
  }
}

const cacheStats = { getStats }

export const useCacheStats = () => cacheStats

/** The last location switch that ended while the screen was there. */
export function useLocationSwitchListener() {
  const [lastSwitch, setLastSwitch] = useState<DeviceEvents['location_switch_complete'] | null>(null)
  useEffect(
    () =>
      deviceEvents.on('location_switch_complete', (ended) => {
        console.log('[useLocationSwitchListener] Location switch completed:', ended)
        setLastSwitch(ended)
      }),
    [],
  )
  return lastSwitch
}
