/*
 * Follows the admin broadcasts of one user while enabled, and returns the follower's result as the
 * effect's cleanup, so a new user replaces the old following.
 */
import { useEffect } from 'react'

import { followAdminBroadcasts } from '@/services/notifications/admin-broadcasts'

interface Listener {
  userId: string | null
  enabled?: boolean
}

export function useAdminBroadcastNotifications({ userId, enabled = true }: Listener): void {
  useEffect(() => {
    if (enabled && userId) return followAdminBroadcasts(userId)
  }, [enabled, userId])
}
