import { useEffect } from 'react'

import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import type { PosPolicyScene } from '@/services/app/pos-policy-service/checks'
import { useCurrentLocation } from '@/store/useLocationStore'

/** What a running register does beside selling. Mounted once. */
export function useBackgroundDuties({ userId, isOnline, initState }: PosPolicyScene): void {
  const locationId = useCurrentLocation()?.id
  const isLive = initState === 'ready' && isOnline

  useEffect(() => {
    if (isLive && userId && locationId) return subscribeToCatalogChanges({ userId, locationId })
  }, [isLive, userId, locationId])
}
