import { createContext, use } from 'react'
import { useStore } from 'zustand'

import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'

export const POSCartContext = createContext<CartStore | null>(null)

const whole = (cart: POSCart): POSCart => cart

/**
 * The sale in progress. A component that shows only a part of it names that part, and is drawn again only when
 * that part changes: `usePOSCart((cart) => cart.addItem)` never, `usePOSCart((cart) => cart.items.length)` seldom.
 */
export function usePOSCart(): POSCart
export function usePOSCart<Part>(select: (cart: POSCart) => Part): Part
export function usePOSCart(select: (cart: POSCart) => unknown = whole): unknown {
  const cart = use(POSCartContext)
  if (!cart) throw new Error('usePOSCart must be used within a POSCartProvider')
  return useStore(cart, select)
}
