import { shareALine } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import { forgetPaymentContexts } from '@/services/domain/cart/kept-payment-context'
import type { SaleDetails } from '@/services/domain/payments/make-sale'
import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PaymentContext } from '@/types/cart'
import { withTimeLimit } from '@/utils/time'

import { ticketOfPayment } from './paid-ticket'
import { markPushesSurplus } from './pushes/kept-pushes'
import { findSaleId } from './pushes/sale-id'

/** How long a cashier waits for the backend, once the sale is safe on this device. */
const PATIENCE_MS = 1400

/** A recorder's answer; behind a slow backend, the payment as this device has kept it. */
export const answerInTime = (record: (onKept: SaleDetails['onKept']) => Promise<RecordedPayment>) =>
  new Promise<RecordedPayment>((resolve, reject) => {
    const recording: Promise<RecordedPayment> = record((kept) =>
      resolve(withTimeLimit(recording, PATIENCE_MS, () => kept)),
    )
    recording.catch(reject)
  })

/** Adds what its way of paying needs to the details of the sale. */
export type Recorder = (details: SaleDetails) => Promise<RecordedPayment>

/** Records a whole sale before the success screen, or without it. Answers the payment and the ticket it has closed. */
export async function recordAtOnce(sale: PaymentContext, cart: CartStore, record: Recorder) {
  const { amount = 0, cartItems = [], source, customerId, discount: discountAmount, discountId } = sale
  const sold = cart.getState().items
  const isOfCart = source === 'library' || shareALine(cartItems, sold)
  const saleId = findSaleId(cartItems, cart)
  const ticket = ticketOfPayment({ cartItems }, cart.getState())

  // Whatever becomes of the screen, what is paid must not be charged again. The next cart is left alone.
  function endSale() {
    forgetPaymentContexts()
    markPushesSurplus(saleId)
    useSplitPaymentStore.getState().endUnpaid()
    if (isOfCart && cart.getState().items === sold) cart.getState().clearCart()
  }

  const payment = await answerInTime((answer) =>
    record({
      ...{ amount, cartItems, customerId, discountAmount, discountId, ticketId: ticket.ticketId },
      onKept(kept) {
        answer?.(kept)
        endSale()
      },
    }),
  )
  return { payment, ticket }
}
