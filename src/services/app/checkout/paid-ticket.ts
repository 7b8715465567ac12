import { shareALine } from '@/services/domain/cart/cart-line'
import type { POSCart } from '@/services/domain/cart/cart-store'
import { findTicketIdOf, returnTicketToOpenList } from '@/services/domain/cart/ticket-payment'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import type { PaymentSuccessParams } from './payment-success-params'

type TicketIdentity = Pick<PaymentSuccessParams, 'ticketId' | 'ticketCode' | 'ticketName'>

/** The ticket that a payment is for. The cart's counts only when the cart is what is paid. */
export function ticketOfPayment(
  { cartItems, ticketId: named, ticketCode, ticketName }: TicketIdentity & { cartItems: CartLine[] },
  cart: POSCart,
): TicketIdentity {
  const isOfCart = cartItems.length === 0 || shareALine(cartItems, cart.items)
  const ticketId = named || findTicketIdOf(cartItems) || (isOfCart && cart.currentTicketId) || undefined
  const held = ticketId === cart.currentTicketId ? cart : null
  return {
    ticketId,
    ticketCode: ticketCode || held?.currentTicketCode || undefined,
    ticketName: ticketName || held?.currentTicketName || undefined,
  }
}

/** A ticket that is paid in part stays out of the open list as long as its split lasts. */
export function returnTicketUnlessPaid(ticketId: string): void {
  const { results, checkoutSessionId } = useSplitPaymentStore.getState()
  if (results.length === 0) return returnTicketToOpenList(ticketId)
  const stop = useSplitPaymentStore.subscribe((split) => {
    if (split.checkoutSessionId === checkoutSessionId) return
    stop()
    returnTicketToOpenList(ticketId)
  })
}
