import { useEffect, useState, type ReactNode } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { POSCartContext } from '@/hooks/usePOSCart'
import { takeUpPayments } from '@/services/app/checkout/cut-off-payments'
import { followPhoneRequests } from '@/services/app/checkout/phone-requests/follow-requests'
import { performanceFeatures } from '@/services/app/performance-features'
import { clearCartCheckpoint, startCartCheckpoints } from '@/services/domain/cart/cart-checkpoint'
import { cartOfRun, userAndLocation } from '@/services/domain/cart/cart-of-run'
import { followTaxes } from '@/services/domain/cart/follow-taxes'
import { takeLeftCart } from '@/services/domain/cart/left-cart'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrentLocation } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { listSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

/** The cart of a run that was cut off is not taken up again: by now its customer has gone. */
function discardInterruptedCart(userId: string, locationId: string): void {
  try {
    clearCartCheckpoint(userId, locationId)
  } catch (error) {
    console.warn('[POSCartProvider] Failed to discard interrupted cart:', error)
  }
}

/** The one cart of the register. It outlives every screen, but no change of the location or the account. */
export function POSCartProvider({ children }: { children: ReactNode }) {
  const [cart] = useState(() => cartOfRun.cart)
  const userId = useAuth().user?.id
  const locationId = useCurrentLocation()?.id
  const isInitialDataLoaded = usePOSDataStore((state) => state.isInitialDataLoaded)

  useEffect(() => {
    if (!userId) return
    if (cartOfRun.userId && cartOfRun.userId !== userId) cart.getState().clearCart()
    cartOfRun.userId = userId
  }, [cart, userId])

  useEffect(() => {
    if (userId && locationId) return followTaxes(cart)
  }, [cart, userId, locationId])

  useEffect(() => {
    if (!userId || !locationId) return
    const place = userAndLocation(userId, locationId)
    if (cartOfRun.restoredFor !== place) {
      if (!isInitialDataLoaded) return
      // Otherwise the old cart would be sold here without taxes, and out of the stock of the other location.
      if (cartOfRun.restoredFor && cart.getState().items.length > 0) cart.getState().clearCart()
      // Before the payments are taken up: a sale that one of them has paid leaves the cart.
      takeLeftCart(cart, userId, locationId)
      takeUpPayments(userId, locationId, { cart, alert: showAlert })
      if (performanceFeatures.cartRecovery) discardInterruptedCart(userId, locationId)
      cartOfRun.restoredFor = place
    } else if (isInitialDataLoaded && listSplits().length === 0) {
      // A sign-out has taken the deposits out of the memory.
      useSplitPaymentStore.getState().hydrateRecovery(userId, locationId)
    }
    return performanceFeatures.cartRecovery ? startCartCheckpoints(cart, userId, locationId) : undefined
  }, [cart, userId, locationId, isInitialDataLoaded])

  // After the effect above, which restores the split: a phone may have paid a part of it.
  useEffect(() => {
    if (userId && locationId && isInitialDataLoaded) return followPhoneRequests({ cart, alert: showAlert })
  }, [cart, userId, locationId, isInitialDataLoaded])

  return <POSCartContext value={cart}>{children}</POSCartContext>
}
