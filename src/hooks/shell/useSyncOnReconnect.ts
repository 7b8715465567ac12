import { useEffect, useEffectEvent, useRef } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { syncAndCatchUp } from '@/services/app/sync-and-catch-up'
import { onNetworkChange } from '@/services/platform/device/network-state'
import { isOnlineState } from '@/services/platform/online'

/** Syncs when the screen opens and at every change of the network, while there is one. */
export function useSyncOnReconnect(enabled = true) {
  const { user } = useAuth()
  const userId = enabled ? user?.id : undefined
  const isRunning = useRef(false)

  /** False when it could not begin. */
  async function syncData(): Promise<boolean> {
    if (!userId || isRunning.current) return false
    isRunning.current = true
    return syncAndCatchUp(userId).finally(() => void (isRunning.current = false))
  }

  const sync = useEffectEvent(() => void syncData().catch(() => undefined))
  useEffect(() => (userId ? onNetworkChange((state) => isOnlineState(state) && sync()) : undefined), [userId])
  return { syncData }
}
