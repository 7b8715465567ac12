import { createStore } from 'zustand/vanilla'

import { linesBeyond, shareALine } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import { completeTicketPayment, hideTicketFromOpenList } from '@/services/domain/cart/ticket-payment'
import type { showAlert } from '@/services/platform/device/alert'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { messageOf } from '@/utils/errors'

import { forgetHandOver, keepOutcome, type KeptHandOver } from './kept-hand-over'
import { returnTicketUnlessPaid, ticketOfPayment } from './paid-ticket'
import { readPaymentSuccessParams } from './payment-success-params'
import { saveReceiptRecordToDatabase } from './receipt-record'
import { type HandedOverPayment, recordPayment, type RecordedSale } from './record-payment'
import { openSnippeCheckout } from './snippe-payment'
import { markPushesSurplus } from './pushes/kept-pushes'
import { findSaleId } from './pushes/sale-id'

export interface Progress {
  step: 'recording' | 'part paid' | 'recorded' | 'failed'
  /** First as this device has kept it, then with the backend's number if that has answered. */
  sale?: RecordedSale
  /** Of the sale's automatic receipt record. */
  receiptId?: string
}

interface Surroundings {
  cart: CartStore
  router: { dismissTo: (route: '/(auth)/(tabs)') => void }
  alert: typeof showAlert
}

/** Records one payment, and goes on when the screen that began it is gone. */
export function createRecording(
  { id, params, outcome }: KeptHandOver,
  { cart, router, alert }: Surroundings,
) {
  const given = readPaymentSuccessParams(params)
  const handedOver: HandedOverPayment = {
    ...given,
    ...ticketOfPayment(given, cart.getState()),
    clientTxnId: id,
  }
  const { cartItems, pending, snippeCheckoutUrl, ticketId } = handedOver
  const sold = cart.getState().items
  // The cart may be the next customer's: when an earlier sale is shown again, or its split is paid to its end.
  const isCartPaid =
    !outcome && (pending !== 'split' || cartItems.length === 0 || shareALine(cartItems, sold))
  // A split is paid for the lines that it began with: what was added between its parts is still to be charged.
  const unpaid = pending === 'split' && cartItems.length > 0 ? linesBeyond(sold, cartItems) : []
  const saleId = findSaleId(cartItems, cart)
  const splitId = pending === 'split' ? useSplitPaymentStore.getState().checkoutSessionId : null
  const progress = createStore<Progress>(() => outcome ?? { step: 'recording' })
  let isShown = false

  function reach(reached: Progress) {
    keepOutcome(id, reached)
    progress.setState(reached)
  }

  function finish(sale: RecordedSale) {
    if (progress.getState().step !== 'recorded') markPushesSurplus(saleId, splitId)
    reach({ step: 'recorded', sale })
    // Whichever way the cashier leaves, what is paid must not be charged again. The next cart is left alone.
    if (isCartPaid && sold.length > 0 && cart.getState().items === sold) cart.getState().startOverWith(unpaid)
  }

  async function saveReceipt(sale: RecordedSale) {
    const receiptId = await saveReceiptRecordToDatabase(handedOver, sale)
    if (receiptId) reach({ ...progress.getState(), receiptId })
  }

  async function runRecordingIfPending() {
    progress.setState({ step: 'recording' })
    try {
      if (ticketId) hideTicketFromOpenList(ticketId)
      const sale = await recordPayment(handedOver, finish)
      // A sale closes its own ticket. This is for one that was recorded without it.
      if (ticketId && sale?.payment) await completeTicketPayment(ticketId, sale.payment.id)
      if (!sale) return reach({ step: 'part paid' })
      finish(sale)
      void saveReceipt(sale)
    } catch (error) {
      console.error('[PaymentSuccess] recording failed', error)
      progress.setState({ step: 'failed' })
      askForRetry(messageOf(error, 'Payment recording failed.'))
    } finally {
      if (ticketId) returnTicketUnlessPaid(ticketId)
    }
  }

  function leave() {
    forgetHandOver(id)
    // By now the next sale may be under way.
    if (isShown) router.dismissTo('/(auth)/(tabs)')
    isShown = false
  }

  const askForRetry = (reason: string) =>
    alert('Payment Not Completed', reason, [
      { text: 'Retry', onPress: () => void runRecordingIfPending() },
      { text: 'Cancel', style: 'destructive', onPress: leave },
    ])

  return {
    handedOver,
    progress,
    isCartPaid: isCartPaid && unpaid.length === 0,
    /** Back to the sale screen, for good. */
    leave,
    /** Of the screen's first moment. Gives what is to be called at its last. */
    show() {
      isShown = true
      if (!outcome) {
        if (pending === 'snippe_session' && snippeCheckoutUrl) void openSnippeCheckout(snippeCheckoutUrl)
        void runRecordingIfPending()
      } else if (outcome.sale && !outcome.receiptId) void saveReceipt(outcome.sale)
      return () => {
        isShown = false
      }
    },
  }
}

export type Recording = ReturnType<typeof createRecording>
