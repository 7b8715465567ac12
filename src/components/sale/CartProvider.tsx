import { useEffect, useRef, useState, type ReactNode } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { POSCartContext } from '@/hooks/usePOSCart'
import { takeUpPayments } from '@/services/app/checkout/cut-off-payments'
import { followLeftPushes } from '@/services/app/checkout/pushes/follow-pushes'
import { performanceFeatures } from '@/services/app/performance-features'
import { clearCartCheckpoint, keepCartCheckpoint } from '@/services/domain/cart/cart-checkpoint'
import { createCart } from '@/services/domain/cart/cart-store'
import { followTaxes } from '@/services/domain/cart/follow-taxes'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrentLocation } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'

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
  const [cart] = useState(createCart)
  const userId = useAuth().user?.id
  const locationId = useCurrentLocation()?.id
  const isInitialDataLoaded = usePOSDataStore((state) => state.isInitialDataLoaded)

  const owner = useRef(userId)
  useEffect(() => {
    if (!userId) return
    if (owner.current && owner.current !== userId) cart.getState().clearCart()
    owner.current = userId
  }, [cart, userId])

  useEffect(() => {
    if (userId && locationId) return followTaxes(cart)
  }, [cart, userId, locationId])

  const recovered = useRef('')
  useEffect(() => {
    if (!userId || !locationId) return
    const place = `${userId}:${locationId}`
    if (recovered.current !== place) {
      if (!isInitialDataLoaded) return
      // Its lines would sell without their taxes here, out of the stock of the location that was left.
      if (recovered.current && cart.getState().items.length > 0) cart.getState().clearCart()
      takeUpPayments(userId, locationId, { cart, alert: showAlert })
      if (performanceFeatures.cartRecovery) discardInterruptedCart(userId, locationId)
      recovered.current = place
    }
    return performanceFeatures.cartRecovery ? keepCartCheckpoint(cart, userId, locationId) : undefined
  }, [cart, userId, locationId, isInitialDataLoaded])

  // After the effect above: a push may pay a part of the split that it restores.
  useEffect(() => {
    if (userId && locationId && isInitialDataLoaded) return followLeftPushes({ cart, alert: showAlert })
  }, [cart, userId, locationId, isInitialDataLoaded])

  return <POSCartContext value={cart}>{children}</POSCartContext>
}
