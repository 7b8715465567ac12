import { whenPageEnds } from '@/services/platform/page-end'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'

import { createCart } from './cart-store'
import { leaveCart } from './left-cart'

/** The register's only cart. It lasts as long as the app runs, even if all screens are mounted anew. */
export const cartOfRun = {
  cart: createCart(),
  /** Whose it is. */
  userId: undefined as string | undefined,
  /** The user and location for which it was last restored. Empty before the first time. */
  restoredFor: '',
}

export const userAndLocation = (userId: string, locationId: string): string => `${userId}:${locationId}`

whenPageEnds(() => {
  const userId = useAuthStore.getState().user?.id
  const locationId = useLocationStore.getState().currentLocation?.id
  const { cart, restoredFor } = cartOfRun
  if (userId && locationId && restoredFor === userAndLocation(userId, locationId))
    leaveCart(cart, userId, locationId)
})
