import { useEffect } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { useIsOnline } from '@/hooks/useIsOnline'
import { syncPendingData } from '@/services/app/recovery/pending-sync'

/** Sends what waits on this device when the screen opens, and whenever the network returns. */
export function useSyncOnReconnect(enabled = true) {
  const { user } = useAuth()
  const isOnline = useIsOnline()
  const userId = enabled ? user?.id : undefined
  useEffect(() => {
    if (userId && isOnline) void syncPendingData(userId).catch(() => undefined)
  }, [userId, isOnline])

  return { syncData: async () => (userId ? syncPendingData(userId) : false) }
}
