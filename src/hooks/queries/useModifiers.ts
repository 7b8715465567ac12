import { useQuery } from '@tanstack/react-query'

import {
  getItemIdsWithModifiers,
  getModifierGroups,
  getModifierGroupsForItem,
} from '@/services/domain/modifier-service'
import { queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { useCatalogScope } from './catalog-list'

/** No feed follows the modifiers: what another register changes arrives when an old entry is opened again. */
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

export const useModifierGroupsForItem = (itemId?: string | null, enabled = true) =>
  useQuery({
    ...freshness,
    queryKey: queryKeys.modifiers.forItem(itemId || 'none'),
    queryFn: () => getModifierGroupsForItem(itemId!),
    enabled: enabled && Boolean(itemId),
  })

const toSet = (ids: string[]) => new Set(ids)

export const useItemIdsWithModifiers = (enabled = true) =>
  useQuery({
    ...freshness,
    queryKey: queryKeys.modifiers.list({ itemIdsWithModifiers: true }),
    queryFn: getItemIdsWithModifiers,
    select: toSet,
    enabled,
  })
