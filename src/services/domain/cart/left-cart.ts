import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'

import type { CartStore, SaleInProgress } from './cart-store'

// In a browser a page leaves its cart to the next one: the same page loaded anew, or another tab that takes the register
// over. A crash leaves none.

/** After this time its customer has gone. */
const TAKEN_UP_WITHIN_MS = 5 * 60_000

interface LeftCart extends SaleInProgress {
  /** Epoch milliseconds. */
  leftAt: number
}

const keyOf = (userId: string, locationId: string) => scopedStorageKey('left-cart', userId, locationId)

export function leaveCart(cart: CartStore, userId: string, locationId: string): void {
  const { items, getSaleInProgress } = cart.getState()
  const left: LeftCart = { ...getSaleInProgress(), leftAt: Date.now() }
  const key = keyOf(userId, locationId)
  if (items.length > 0) kvStorage.setJSON(key, left)
  else kvStorage.remove(key)
}

/** Only once: a sale that has ended since must not come back. */
export function takeLeftCart(cart: CartStore, userId: string, locationId: string): void {
  const key = keyOf(userId, locationId)
  const left = kvStorage.getRecord<LeftCart>(key)
  kvStorage.remove(key)
  if (!left || Date.now() - left.leftAt > TAKEN_UP_WITHIN_MS) return
  if (cart.getState().items.length === 0) cart.getState().goOnWith(left)
}
