import { useEffect } from 'react'

import { useAuthStore } from '@/store/useAuthStore'

/**
 * Whether the session comes from a mailed code or link just now; that ends with the screen. Any other session is
 * no proof: a register stays signed in as its owner while the staff work at it.
 */
export function useIsRecovering(): boolean {
  useEffect(() => () => useAuthStore.setState({ recoveringUserId: null }), [])
  return useAuthStore(({ user, recoveringUserId }) => user?.id === recoveringUserId)
}
