import { useQuery } from '@tanstack/react-query'

import {
  getItemIdsWithModifiers,
  getModifierGroups,
  getModifierGroupsForItem,
} from '@/services/domain/modifier-service'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { useCatalogScope } from './catalog-list'

/** What another register changes makes them old: it arrives when they are opened again. */
const freshness = { ...queryConfigs.static, refetchOnMount: true }

interface ModifierGroupOptions {
  includeInactive?: boolean
  locationId?: string | null
  enabled?: boolean
}

export function useModifierGroups({
  includeInactive = false,
  locationId: givenLocationId,
  enabled = true,
}: ModifierGroupOptions = {}) {
  const { locationId } = useCatalogScope(givenLocationId)
  return useQuery({
    ...freshness,
    queryKey: queryKeys.modifiers.list({ includeInactive, locationId }),
    queryFn: () => getModifierGroups(includeInactive, locationId),
    enabled,
  })
}

function groupsOfItem(itemId: string) {
  const queryKey = queryKeys.modifiers.forItem(itemId)
  // What has changed is there at the next opening: in an open sheet it would clear what the cashier has chosen.
  const readAgainLater = () => void queryClient.invalidateQueries({ queryKey, refetchType: 'none' })
  return { ...freshness, queryKey, queryFn: () => getModifierGroupsForItem(itemId, readAgainLater) }
}

export const useModifierGroupsForItem = (itemId?: string | null, enabled = true) =>
  useQuery({ ...groupsOfItem(itemId || 'none'), enabled: enabled && Boolean(itemId) })

export const findModifierGroupsForItem = (itemId: string) => queryClient.fetchQuery(groupsOfItem(itemId))

const toSet = (ids: string[]) => new Set(ids)

export const useItemIdsWithModifiers = (enabled = true) =>
  useQuery({
    ...freshness,
    queryKey: queryKeys.modifiers.list({ itemIdsWithModifiers: true }),
    queryFn: getItemIdsWithModifiers,
    select: toSet,
    enabled,
  })
