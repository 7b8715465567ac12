import { useEffect } from 'react'

import { useAuthStore } from '@/store/useAuthStore'

/**
 * True from opening a mailed code or link until its screen is left. A session alone is no proof: a register stays
 * signed in as its owner while the staff work at it.
 */
export function useRecoveryUntilClosed(): boolean {
  useEffect(() => () => useAuthStore.setState({ recoveringUserId: null }), [])
  return useAuthStore(({ user, recoveringUserId }) => user?.id === recoveringUserId)
}
