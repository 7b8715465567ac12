import type { CartStore } from '@/services/domain/cart/cart-store'
import { forgetPaymentContexts } from '@/services/domain/cart/saved-payment-context'
import type { SaleDetails } from '@/services/domain/payments/make-sale'
import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { PAID_WHOLE } from '@/services/domain/payments/unfinished-split'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { formatMoney } from '@/store/format-currency'
import type { PaymentContext } from '@/types/cart'
import { messageOf } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

import { takePaidOff } from './end-sale'
import { ticketOfPayment } from './paid-ticket'
import { sanitizeParams } from './payment-success-params'
import { findSaleId } from './phone-requests/sale-id'
import { markRequestsSurplus } from './phone-requests/stored-requests'
import { findSplitOfSale } from './split-of-sale'
import { findHandOver, forgetHandOver, saveHandOver, saveRefusal } from './stored-hand-over'

/** How long a cashier waits for the backend, once the sale is safe on this device. */
const PATIENCE_MS = 1400

/** Answers the payment as the backend has it. When that is slow, as this device has saved it. */
export const answerInTime = (record: (onSaved: SaleDetails['onSaved']) => Promise<RecordedPayment>) =>
  new Promise<RecordedPayment>((resolve, reject) => {
    const recording: Promise<RecordedPayment> = record((saved) =>
      resolve(withTimeLimit(recording, PATIENCE_MS, () => saved)),
    )
    recording.catch(reject)
  })

/** Adds what its way of paying needs to the details of the sale. */
export type Recorder = (details: SaleDetails) => Promise<RecordedPayment>

/** The second payment is stored among the transactions, and the cashier has to give it back. */
export class PaidAlready extends Error {
  constructor(amount: number) {
    super(`The customer had paid already. Give ${formatMoney(amount)} back.`)
  }
}

function saveInHand(sale: PaymentContext, { clientTxnId, ...how }: MoneyInHand) {
  const { amount, cartItems = [], source, customerId, discount, discountId } = sale
  const fields = { amount, source, customerId, discount, discountId, ...how, pending: '1' }
  return findHandOver(
    saveHandOver(sanitizeParams({ ...fields, cartItems: JSON.stringify(cartItems) }), clientTxnId),
  )
}

/** Money that the cashier has by now: the next start records it if the app ends first. */
export interface MoneyInHand {
  clientTxnId: string
  paymentType: string
  paymentMethod: string
}

/** Records a whole sale before the success screen, or without it. Answers the payment and the ticket it has closed. */
export async function recordAtOnce(
  sale: PaymentContext,
  cart: CartStore,
  record: Recorder,
  inHand?: MoneyInHand,
) {
  const { amount = 0, cartItems = [], customerId, discount: discountAmount, discountId } = sale
  const saleId = findSaleId(cartItems)
  const ticket = ticketOfPayment({ cartItems }, cart.getState())
  const handOver = inHand && saveInHand(sale, inHand)

  // Whatever becomes of the screen, what is paid must not be charged again.
  function endSale() {
    if (handOver) forgetHandOver(handOver)
    forgetPaymentContexts()
    markRequestsSurplus(saleId)
    const split = findSplitOfSale(saleId)
    if (split) useSplitPaymentStore.getState().giveUp(undefined, split.checkoutSessionId, PAID_WHOLE)
    takePaidOff(cart, cartItems)
  }

  const payment = await answerInTime((answer) =>
    record({
      amount,
      cartItems,
      customerId,
      discountAmount,
      discountId,
      saleId,
      ticketId: ticket.ticketId,
      onSaved(saved) {
        answer?.(saved)
        if (!saved.isSecond) endSale()
      },
    }),
  ).catch((error: unknown) => {
    if (handOver) saveRefusal(handOver, messageOf(error, 'Payment recording failed.'))
    throw error
  })
  if (payment.isSecond) {
    if (handOver) forgetHandOver(handOver)
    throw new PaidAlready(amount)
  }
  return { payment, ticket }
}
