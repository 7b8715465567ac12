import { useEffect } from 'react'

import { followLocalStock } from '@/services/app/catalog-publication'
import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import { followSecondPayments } from '@/services/app/feeds/second-payments'
import { followTicketActionPolicy } from '@/services/app/feeds/ticket-policy'
import type { PosPolicyScene } from '@/services/app/pos-policy-service/checks'
import { useCurrentLocation } from '@/store/useLocationStore'

import { useDeviceRegistration } from './useDeviceRegistration'
import { usePrinterAutoReconnect } from './usePrinterAutoReconnect'

/** What a running register does beside selling. Mounted once. */
export function useBackgroundDuties({ userId, isOnline, initState }: PosPolicyScene): void {
  const locationId = useCurrentLocation()?.id
  const isLive = initState === 'ready' && isOnline

  useEffect(() => followLocalStock(), [])

  useEffect(() => {
    if (isLive && userId && locationId) return subscribeToCatalogChanges({ userId, locationId })
  }, [isLive, userId, locationId])

  useEffect(() => {
    if (isLive && userId && locationId) return followTicketActionPolicy(locationId)
  }, [isLive, userId, locationId])

  useEffect(() => {
    if (isLive && userId) return followSecondPayments(userId)
  }, [isLive, userId])

  useDeviceRegistration(isLive ? userId : null, locationId ?? null)
  usePrinterAutoReconnect(initState === 'ready' && userId !== null)
}
