import { useCallback, useEffect, useRef } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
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

  const syncData = useCallback(async (): Promise<boolean> => {
    if (!enabled || !userId || isRunning.current) return false
    isRunning.current = true
    try {
      if (!isOnlineState(await getNetworkState())) return false
      return await syncService.syncDataForUser(userId, refreshAndPublishCatalogSnapshot)
    } finally {
      isRunning.current = false
    }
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
    const timer = setInterval(() => {
      void getNetworkState().then((state) => {
        if (!isOnlineState(state)) return
        void sendEarlierSales()
        void flushInventoryMovementsBestEffort()
      })
    }, LEFT_SALES_MS)
    return () => clearInterval(timer)
  }, [enabled, userId])

  return { syncData }
}
