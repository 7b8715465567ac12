/*
 * Queries that read units through `getUnits` and narrow them in memory by category, activity and
 * owner. `useUnits` goes through `readCatalogList` and hands it `getUnits` as the service to ask,
 * while the others call `getUnits` directly. Each result is cached under a key that names its
 * filters, with the shared `static` settings.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'

import { isValidUUID } from '@/services/domain/shared/catalog-copies'
import { getUnits } from '@/services/domain/pos-service/units'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Unit } from '@/types/catalog'

import { pageOf, readCatalogList, useCatalogScope, wasChanged } from './catalog-list'

/** Without a valid id, only the system's units are read. */
const accountOf = (userId?: string | null) => (userId && isValidUUID(userId) ? userId : undefined)

/**
 * Only an explicit false hides a unit; one without the field counts as active.
 */
const isActive = (unit: Unit) => unit.is_active !== false

interface UnitFilters {
  userId?: string | null
  category?: string
  includeInactive?: boolean
}

/**
 * Both tests must pass. With category 'weight' and no `includeInactive`, an inactive weight unit
 * is dropped, and so is an active volume unit. An empty category lets every category through.
 */
const matching = (units: Unit[], { category, includeInactive }: UnitFilters) =>
  units.filter((unit) => (!category || unit.category === category) && (includeInactive || isActive(unit)))

export function useUnits({
  userId,
  category,
  includeInactive = false,
  enabled = true,
}: UnitFilters & { enabled?: boolean } = {}) {
  const account = accountOf(userId)
  const scope = { ...useCatalogScope(), userId: account }
  // The key holds the id as it was given, while `scope` holds the checked one.
  const queryKey = queryKeys.units.list({ userId, category, includeInactive })
  return useQuery({
    ...queryConfigs.static,
    refetchOnMount: wasChanged,
    queryKey,
    queryFn: async () => {
      // Only the plain list of active units is declared to be in the snapshot; a category or
      // inactive units rule it out.
      const units = await readCatalogList({
        scope,
        queryKey,
        isInSnapshot: !includeInactive && !category,
        fromService: () => getUnits(account),
      })
      // `getUnits` is told neither category nor activity, so the filters are applied here,
      // whichever source has answered.
      return matching(units, { category, includeInactive })
    },
    enabled,
  })
}

const getSystemUnits = async () => (await getUnits()).filter((unit) => unit.is_system && isActive(unit))

export const useSystemUnits = (enabled = true) =>
  useQuery({ ...queryConfigs.static, queryKey: queryKeys.units.system(), queryFn: getSystemUnits, enabled })

export const useUnitsByCategory = (category: string, userId?: string | null, enabled = true) =>
  useQuery({
    ...queryConfigs.static,
    queryKey: queryKeys.units.byCategory(category, userId),
    // `includeInactive` is left out, so inactive units are dropped.
    queryFn: async () => matching(await getUnits(accountOf(userId)), { category }),
    enabled: enabled && Boolean(category),
  })

/**
 * What makes two units count as the same: 'Crate' with 'cr' gives 'Crate-cr'. Upper and lower case
 * differ.
 */
const labelOf = ({ name, abbreviation }: Unit) => `${name}-${abbreviation}`

/** The system units that the user has no copy of yet. */
async function getAvailableSystemUnits(userId?: string | null) {
  const systemUnits = await getSystemUnits()
  if (!userId) return systemUnits
  // System units are left out of the owned ones: any that came with the user's units would match
  // themselves and never be offered.
  const owned = new Set((await getUnits(userId)).filter((unit) => !unit.is_system).map(labelOf))
  return systemUnits.filter((unit) => !owned.has(labelOf(unit)))
}

export const useAvailableSystemUnits = (userId?: string | null, enabled = true) =>
  useQuery({
    ...queryConfigs.static,
    queryKey: queryKeys.units.available(userId),
    queryFn: () => getAvailableSystemUnits(userId),
    enabled,
  })

export const useInfiniteUnits = ({ userId, category, includeInactive = false }: UnitFilters = {}) =>
  useInfiniteQuery({
    ...queryConfigs.static,
    queryKey: queryKeys.units.list({ userId, category, includeInactive, infinite: true }),
    // Each page reads the whole list again and cuts its own rows from it, since `getUnits` is
    // given no offset.
    queryFn: async ({ pageParam }) => {
      const units = matching(await getUnits(userId ?? undefined), { category, includeInactive })
      const { rows, nextCursor } = pageOf(units, pageParam)
      return { units: rows, nextCursor }
    },
    initialPageParam: 0,
    // Without a cursor there is no next page, and `hasNextPage` turns false.
    getNextPageParam: ({ nextCursor }) => nextCursor,
  })

/**
 * Stored unfiltered, which fits a key that includes inactive units and names no category.
 */
const prefetchUnits = (userId: string) =>
  void queryClient.prefetchQuery({
    queryKey: queryKeys.units.list({ userId, includeInactive: true }),
    queryFn: () => getUnits(accountOf(userId)),
    staleTime: queryConfigs.static.staleTime,
    gcTime: queryConfigs.static.gcTime,
  })

/**
 * Hands out the same function on every render, so it can stand in an effect's dependencies without
 * running it again.
 */
export const usePrefetchUnits = () => prefetchUnits
