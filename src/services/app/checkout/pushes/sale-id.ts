import { shareALine } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { randomUUID } from '@/services/platform/device/random'
import type { CartLine } from '@/types/cart'

// Lines come and go while a sale lasts. So a cart's sale has an id that lasts until the cart is emptied or replaced.
const saleIds = new WeakMap<CartStore, string>()

function saleIdOfCart(cart: CartStore): string {
  if (!saleIds.has(cart)) {
    saleIds.set(cart, randomUUID())
    cart.subscribe(({ items, currentTicketId }, before) => {
      if (items.length === 0 || currentTicketId !== before.currentTicketId) saleIds.set(cart, randomUUID())
    })
  }
  return saleIds.get(cart)!
}

/** Of the sale that these lines are: a ticket, or what the cart holds now. Null when they are neither. */
export function findSaleId(lines: CartLine[], cart: CartStore): string | null {
  const isInCart = shareALine(lines, cart.getState().items)
  return findTicketIdOf(lines) ?? (isInCart ? saleIdOfCart(cart) : null)
}
