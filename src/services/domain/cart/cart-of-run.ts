import { whenPageEnds } from '@/services/platform/page-end'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'

import { createCart } from './cart-store'
import { leaveCart } from './left-cart'

/** The one cart of the register, for as long as the app runs: also when all its screens are mounted anew. */
export const cartOfRun = {
  cart: createCart(),
  /** Whose it is. */
  userId: undefined as string | undefined,
  /** The user and location for which it was last restored. Empty before the first time. */
  place: '',
}

export const placeOf = (userId: string, locationId: string): string => `${userId}:${locationId}`

whenPageEnds(() => {
  const userId = useAuthStore.getState().user?.id
  const locationId = useLocationStore.getState().currentLocation?.id
  const { cart, place } = cartOfRun
  if (userId && locationId && place === placeOf(userId, locationId)) leaveCart(cart, userId, locationId)
})
