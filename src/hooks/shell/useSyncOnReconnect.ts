import { useCallback, useEffect, useRef } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { readEditTimes } from '@/services/domain/payments/inventory-sync'
import { sendEarlierSales } from '@/services/domain/payments/send-sale'
import { flushInventoryMovementsBestEffort } from '@/services/domain/payments/stock'
import { getNetworkState, onNetworkChange } from '@/services/platform/device/network-state'
import { isOnlineState } from '@/services/platform/network-handler'
import { syncService } from '@/services/sync/sync-run'

/** A sale that one bad moment has left here must not wait for the next day: the network was never gone. */
const LEFT_SALES_MS = 60_000

/** Sends what waits on this device when the screen opens and whenever the network returns. */
export function useSyncOnReconnect(enabled = true) {
  const userId = useAuth().user?.id
  const isRunning = useRef(false)
  const isWantedAgain = useRef(false)

  const syncData = useCallback(async (): Promise<boolean> => {
    if (!enabled || !userId) return false
    // A run that gave up when the network was gone must not be all that its return gets.
    isWantedAgain.current = isRunning.current
    if (isRunning.current) return false
    isRunning.current = true
    const sync = async () =>
      isOnlineState(await getNetworkState()) &&
      syncService.syncDataForUser(userId, refreshAndPublishCatalogSnapshot)
    let run: Promise<boolean>
    do {
      isWantedAgain.current = false
      run = sync()
      await run.catch(() => undefined) // The last one's failure reaches the caller.
    } while (isWantedAgain.current)
    isRunning.current = false
    return run
  }, [enabled, userId])

  useEffect(() => {
    if (!enabled || !userId) return
    // Tells the present state too, so the first run begins here.
    return onNetworkChange((state) => {
      if (!isOnlineState(state)) return
      syncData().catch((error) => console.warn('[SyncService] Sync on reconnect failed:', error))
    })
  }, [enabled, userId, syncData])

  useEffect(() => {
    if (!enabled || !userId) return
    const sendWhatIsLeft = async () => {
      if (!isOnlineState(await getNetworkState())) return
      // What was sold after a stock was counted has to wait for the count, and only a whole run sends that.
      if ((await readEditTimes()).size > 0) {
        await syncData().catch((error) => console.warn('[SyncService] Sync of a stock count failed:', error))
      }
      void sendEarlierSales()
      void flushInventoryMovementsBestEffort()
    }
    const timer = setInterval(() => void sendWhatIsLeft(), LEFT_SALES_MS)
    return () => clearInterval(timer)
  }, [enabled, userId, syncData])

  return { syncData }
}
