import type { StoreApi } from 'zustand/vanilla'

import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import type { CartContents } from '@/types/cart'

/** A burst of taps costs one write. */
const CHECKPOINT_DELAY_MS = 250

interface CartCheckpoint extends Omit<
  CartContents,
  | 'currentTicketTableId'
  | 'currentTicketCreatedBy'
  | 'currentTicketBillPrintCount'
  | 'originalTicketFields'
  | 'ofOneCustomer'
> {
  userId: string
  locationId: string
  version: 1
  /** Epoch milliseconds. */
  updatedAt: number
}

const keyOf = (userId: string, locationId: string) => scopedStorageKey('cart-recovery', userId, locationId)

export function clearCartCheckpoint(userId?: string | null, locationId?: string | null): void {
  if (userId && locationId) kvStorage.remove(keyOf(userId, locationId))
}

/** An empty cart removes its checkpoint. */
export function saveCartCheckpoint(cart: Omit<CartCheckpoint, 'version' | 'updatedAt'>): void {
  const { userId, locationId } = cart
  if (cart.items.length === 0) return clearCartCheckpoint(userId, locationId)
  kvStorage.setJSON(keyOf(userId, locationId), { ...cart, version: 1, updatedAt: Date.now() })
}

type Cart = Pick<StoreApi<CartContents>, 'getState' | 'subscribe'>

/** Saves the cart after each change. Returns the function that stops this. */
export function startCartCheckpoints(cart: Cart, userId: string, locationId: string): () => void {
  const save = () => {
    const sale = cart.getState()
    saveCartCheckpoint({
      userId,
      locationId,
      items: sale.items,
      discountAmount: sale.discountAmount,
      customerNote: sale.customerNote,
      paymentMethod: sale.paymentMethod,
      selectedCustomer: sale.selectedCustomer,
      currentTicketId: sale.currentTicketId,
      currentTicketName: sale.currentTicketName,
      currentTicketCode: sale.currentTicketCode,
      originalTicketSnapshot: sale.originalTicketSnapshot,
    })
  }
  let timer = setTimeout(save, CHECKPOINT_DELAY_MS)
  const stop = cart.subscribe(() => {
    clearTimeout(timer)
    timer = setTimeout(save, CHECKPOINT_DELAY_MS)
  })
  return () => {
    stop()
    clearTimeout(timer)
  }
}
