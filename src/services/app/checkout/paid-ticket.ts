import { shareALine } from '@/services/domain/cart/cart-line'
import type { POSCart } from '@/services/domain/cart/cart-store'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import type { CartLine } from '@/types/cart'

import type { PaymentSuccessParams } from './payment-success-params'

type TicketIdentity = Pick<PaymentSuccessParams, 'ticketId' | 'ticketCode' | 'ticketName'>

/** The ticket that a payment is for. The ticket in the cart counts only when the cart is what is paid. */
export function ticketOfPayment(
  { cartItems, ticketId: named, ticketCode, ticketName }: TicketIdentity & { cartItems: CartLine[] },
  cart: POSCart,
): TicketIdentity {
  const isOfCart = cartItems.length === 0 || shareALine(cartItems, cart.items)
  const ticketId = named || findTicketIdOf(cartItems) || (isOfCart && cart.currentTicketId) || undefined
  const inCart = ticketId === cart.currentTicketId ? cart : null
  return {
    ticketId,
    ticketCode: ticketCode || inCart?.currentTicketCode || undefined,
    ticketName: ticketName || inCart?.currentTicketName || undefined,
  }
}
