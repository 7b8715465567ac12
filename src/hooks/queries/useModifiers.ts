import { useQuery } from '@tanstack/react-query'

import {
  getItemIdsWithModifiers,
  getModifierGroups,
  getModifierGroupsForItem,
} from '@/services/domain/modifier-service'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { useCatalogScope } from './catalog-list'

/** A change made on another register marks them as old: they are read again when they are next opened. */
const freshness = { ...queryConfigs.static, refetchOnMount: true }

interface ModifierGroupOptions {
  includeInactive?: boolean
  locationId?: string | null
  enabled?: boolean
}

export function useModifierGroups({
  includeInactive = false,
  locationId: chosenLocationId,
  enabled = true,
}: ModifierGroupOptions = {}) {
  const { locationId } = useCatalogScope(chosenLocationId)
  return useQuery({
    ...freshness,
    queryKey: queryKeys.modifiers.list({ includeInactive, locationId }),
    queryFn: () => getModifierGroups(includeInactive, locationId),
    enabled,
  })
}

function groupsOfItem(itemId: string) {
  const queryKey = queryKeys.modifiers.forItem(itemId)
  // Only at the next opening: in an open sheet, a new list would clear what the cashier has chosen.
  const readAgainLater = () => void queryClient.invalidateQueries({ queryKey, refetchType: 'none' })
  return { ...freshness, queryKey, queryFn: () => getModifierGroupsForItem(itemId, readAgainLater) }
}

export const useModifierGroupsForItem = (itemId?: string | null, enabled = true) =>
  useQuery({ ...groupsOfItem(itemId || 'none'), enabled: enabled && Boolean(itemId) })

export const findModifierGroupsForItem = (itemId: string) => queryClient.fetchQuery(groupsOfItem(itemId))

const toSet = (ids: string[]) => new Set(ids)

/** The start of the register has loaded them. */
export const useItemIdsWithModifiers = (enabled = true) =>
  useQuery({
    ...freshness,
    gcTime: Infinity,
    queryKey: queryKeys.modifiers.list({ itemIdsWithModifiers: true }),
    queryFn: getItemIdsWithModifiers,
    select: toSet,
    enabled,
  })
