import { useQuery } from '@tanstack/react-query'

import { useIsOnline } from '@/hooks/useIsOnline'
import { fetchLocationPosPolicies, setLocationPosPolicyEnabled } from '@/services/app/pos-policy-service'
import { deviceEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { LocationPosPolicy } from '@/types/pos-policy'

import { useWrite } from './useWrite'

export function usePosPolicies(userId: string, locationIds: string[]) {
  const isOnline = useIsOnline()
  return useQuery({
    queryKey: queryKeys.locations.posPolicies(userId, locationIds),
    queryFn: () => fetchLocationPosPolicies(userId, locationIds),
    enabled: isOnline && locationIds.length > 0,
    staleTime: 60_000,
  })
}

export const useSetPosPolicyEnabled = () =>
  useWrite({
    write: setLocationPosPolicyEnabled,
    isRepeatable: true,
    onDone(policy, { userId, locationId, enabled }) {
      const queryKey = queryKeys.locations.posPolicies(userId, [locationId])
      // A read that began before the change must not undo it.
      void queryClient.cancelQueries({ queryKey })
      queryClient.setQueryData<Map<string, LocationPosPolicy>>(queryKey, (policies) =>
        new Map(policies).set(locationId, policy),
      )
      if (locationId !== useLocationStore.getState().currentLocation?.id) return
      const { setPolicyContext, verification } = usePosRuntimePolicyStore.getState()
      setPolicyContext(policy, verification)
      deviceEvents.emit('pos_policy_updated', {
        locationId,
        enabled,
        policyVersion: policy.version,
        timestamp: Date.now(),
      })
    },
  })
