import { use } from 'react'

import { useChargeRefusal } from '@/hooks/useChargeRefusal'
import { POSCartContext } from '@/hooks/usePOSCart'
import type { POSCart } from '@/services/domain/cart/cart-store'
import { subtotalOf } from '@/services/domain/cart/cart-totals'
import { paymentContextOf } from '@/services/domain/cart/payment-context'
import { showAlert } from '@/services/platform/device/alert'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine, PaymentContext } from '@/types/cart'
import type { TicketWithItems } from '@/types/ticket'
import { toCents } from '@/utils/money'

import { findTicketBeforePayment, refuseIfClosed } from '../chargeable-ticket'
import { useBeginPayment } from '../useBeginPayment'

/**
 * Whether the split payment in progress was begun for these goods. Lines that nothing has changed since are still
 * the same objects; equal ones may be another customer's.
 */
function isSplitOf(items: CartLine[], total: number): boolean {
  const { ctx, totalAmount } = useSplitPaymentStore.getState()
  return (
    toCents(total) === toCents(totalAmount) &&
    ctx?.cartItems?.length === items.length &&
    items.every((line, index) => line === ctx.cartItems?.[index])
  )
}

/**
 * Whether another register has changed the ticket: the sale would leave a new round unpaid, or charge lines that are
 * on another ticket by now. An update of this cart whose answer was lost is no such change.
 */
function hasUnseenChange(ticket: TicketWithItems, { originalTicketSnapshot, items }: POSCart): boolean {
  const centsOf = (lines: { total_price: number }[]) =>
    toCents(lines.reduce((sum, line) => sum + line.total_price, 0))
  const stored = centsOf(ticket.items)
  return stored !== centsOf(originalTicketSnapshot) && stored !== toCents(subtotalOf(items))
}

/** Turns the cart into a payment to collect, for those who may charge it. */
export function useCharge(collect: (payment: PaymentContext) => void) {
  const beginPayment = useBeginPayment()
  const cart = use(POSCartContext)!
  const refusal = useChargeRefusal()
  const collectCart = () => collect(paymentContextOf(cart.getState()))

  function charge() {
    const { items, total } = cart.getState()
    beginPayment({ isSameSale: isSplitOf(items, total), begin: collectCart, collect })
  }

  async function chargeTicket(id: string) {
    const ticket = await findTicketBeforePayment(id)
    // The cart may have been cleared while the backend was asked.
    if (cart.getState().currentTicketId !== id) return
    if (ticket && refuseIfClosed(ticket)) return
    if (!ticket || !hasUnseenChange(ticket, cart.getState())) return charge()
    showAlert(
      'Ticket changed',
      'This ticket has been changed since it was opened here. Reload it to charge what it holds now. Changes made here are lost by that.',
      [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Charge anyway', style: 'destructive', onPress: charge },
        { text: 'Reload', onPress: () => void cart.getState().recallOrder(id) },
      ],
    )
  }

  const handleChargePress = () => {
    if (refusal) return showAlert(...refusal)
    const { currentTicketId, items, total } = cart.getState()
    // A split that has begun is finished: money may have been taken for it.
    return currentTicketId && !isSplitOf(items, total) ? chargeTicket(currentTicketId) : charge()
  }
  return { isRefused: refusal !== null, handleChargePress }
}
