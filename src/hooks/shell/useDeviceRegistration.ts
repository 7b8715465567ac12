/*
 * Keeps the device record in step for one user and location. A change of either ends the old
 * interval and begins with a forced sync; the repeats are unforced, and a failed one is logged
 * while the interval goes on.
 */
import { useEffect } from 'react'

import deviceRegistry from '@/services/domain/device-registry-service'
import { messageOf } from '@/utils/errors'

const EVERY_MS = 60_000

/** Tells the backend of this device at once, then every minute. Rests without a user. */
export function useDeviceRegistration(userId: string | null, locationId: string | null): void {
  useEffect(() => {
    if (!userId) return
    // Clearing the interval does not stop a sync already under way, so its failure after the end
    // is kept out of the log.
    let hasEnded = false
    const sync = (force: boolean) =>
      deviceRegistry.syncDeviceRecord(userId, locationId, force).catch((error: unknown) => {
        if (!hasEnded)
          console.warn('[AppInitializer] Device registry sync failed:', messageOf(error, String(error)))
      })
    void sync(true)
    const timer = setInterval(() => sync(false), EVERY_MS)
    return () => {
      hasEnded = true
      clearInterval(timer)
    }
  }, [userId, locationId])
}
