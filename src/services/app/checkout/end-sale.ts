import { linesBeyond, saleIdOf, shareALine } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import type { CartLine } from '@/types/cart'

/** What is paid leaves the cart, and what was rung up beyond it stays. Any other cart is the next customer's. */
export function takePaidOff(cart: CartStore, paid: CartLine[]): void {
  const { items, startOverWith } = cart.getState()
  const saleId = saleIdOf(paid)
  if (saleId ? saleIdOf(items) === saleId : shareALine(paid, items)) startOverWith(linesBeyond(items, paid))
}
