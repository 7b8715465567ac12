/*
 * Ties the side work of a register to React effects that depend on the user, the location, the
 * connection and the startup state. Local stock and part payments are followed from mount to
 * unmount, while the remote feeds run only when the register is live. Each feed effect returns
 * what its follower gives back, so React ends the old subscription before a changed user or
 * location starts the next. Device registration and printer upkeep have their own hooks below,
 * with their own conditions.
 */
import { useEffect } from 'react'

import { followLocalStock } from '@/services/app/catalog-publication'
import { followPartPayments } from '@/services/app/checkout/part-paid'
import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import { followLocation } from '@/services/app/feeds/location'
import { followModifiers } from '@/services/app/feeds/modifiers'
import { followSecondPayments } from '@/services/app/feeds/second-payments'
import { followSetup } from '@/services/app/feeds/setup'
import { followTicketActionPolicy } from '@/services/app/feeds/ticket-policy'
import type { PosPolicyScene } from '@/services/app/pos-policy-service/checks'
import deviceRegistry from '@/services/domain/device-registry-service'
import { AutoReconnectService } from '@/services/domain/printing/auto-reconnect'
import { printWaitingJobs } from '@/services/domain/printing/waiting-jobs'
import { onAppStateChange } from '@/services/platform/device/app-state'
import { useCurrentLocation } from '@/store/useLocationStore'
import { messageOf } from '@/utils/errors'

const REGISTRATION_EVERY_MS = 60_000

/** What a running register does beside selling. Mounted once. */
export function useBackgroundDuties({ userId, isOnline, initState }: PosPolicyScene): void {
  // Only the id goes into the dependencies, so a new location object with the same id does not
  // restart the feeds.
  const locationId = useCurrentLocation()?.id
  // Losing the connection turns this false and ends the feeds that depend on it; getting it back
  // starts them afresh.
  const isLive = initState === 'ready' && isOnline

  useEffect(() => followLocalStock(), [])
  useEffect(() => followPartPayments(), [])

  useEffect(() => {
    if (isLive && userId && locationId) return subscribeToCatalogChanges({ userId, locationId })
  }, [isLive, userId, locationId])

  useEffect(() => {
    if (isLive && userId && locationId) return followSetup(userId, locationId)
  }, [isLive, userId, locationId])

  // The follower takes no user, but the user remains a condition and a dependency, so a change of
  // user restarts it.
  useEffect(() => {
    if (isLive && userId && locationId) return followTicketActionPolicy(locationId)
  }, [isLive, userId, locationId])

  useEffect(() => {
    if (isLive && userId && locationId) return followLocation(userId, locationId)
  }, [isLive, userId, locationId])

  // This feed and the modifiers depend on the user alone: they start before a location is known
  // and survive a change of location.
  useEffect(() => {
    if (isLive && userId) return followSecondPayments(userId)
  }, [isLive, userId])

  useEffect(() => {
    if (isLive && userId) return followModifiers(userId)
  }, [isLive, userId])

  // Passing null for the user while not live stops the registration. A missing location does not;
  // it is sent as null.
  useDeviceRegistration(isLive ? userId : null, locationId ?? null)
  // This is a boolean, so a switch from one user straight to another leaves it true and does not
  // restart the printer service.
  usePrinterAutoReconnect(initState === 'ready' && userId !== null)
}

/** Tells the backend of this device at once, then every minute. Rests without a user. */
function useDeviceRegistration(userId: string | null, locationId: string | null): void {
  useEffect(() => {
    if (!userId) return
    // A sync under way cannot be called back when the effect ends, so this flag silences its late
    // failure instead.
    let hasEnded = false
    const sync = (force: boolean) =>
      deviceRegistry.syncDeviceRecord(userId, locationId, force).catch((error: unknown) => {
        if (!hasEnded)
          console.warn('[AppInitializer] Device registry sync failed:', messageOf(error, String(error)))
      })
    void sync(true)
    const timer = setInterval(() => sync(false), REGISTRATION_EVERY_MS)
    return () => {
      hasEnded = true
      clearInterval(timer)
    }
  }, [userId, locationId])
}

/** Keeps the printers connected and prints what waits for them, online or not. Checks at once after a return to the app. */
function usePrinterAutoReconnect(isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return
    void AutoReconnectService.start()
    void printWaitingJobs()
    const stopListening = onAppStateChange((isInForeground) => {
      // Going to the background changes nothing here; the service is stopped only by the cleanup.
      if (!isInForeground) return
      void AutoReconnectService.forceCheck()
      void printWaitingJobs()
    })
    // If the listener stayed, a return to the app would still force a check after the service had
    // been stopped.
    return () => {
      stopListening()
      AutoReconnectService.stop()
    }
  }, [isActive])
}
