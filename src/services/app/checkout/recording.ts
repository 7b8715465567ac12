import { router } from 'expo-router'
import { createStore } from 'zustand/vanilla'

import type { CartStore } from '@/services/domain/cart/cart-store'
import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { queryRecords } from '@/services/platform/database/records'
import { showAlert } from '@/services/platform/device/alert'
import type { CartLine } from '@/types/cart'

import { findKeptPayment, keepOutcome, keepPayment } from './kept-payment'
import { saveReceiptRecordToDatabase } from './receipt-record'
import { type HandedOverPayment, recordPayment, type RecordedSale } from './record-payment'
import { openSnippeCheckout } from './snippe-payment'

/** How long a cashier waits for a payment to be recorded. */
export const PATIENCE_MS = 1400

export interface Progress {
  step: 'recording' | 'part paid' | 'recorded' | 'failed'
  sale?: RecordedSale
}

/** The sale as this device holds it by now: a slow backend will get it, and nobody has to wait for that. */
async function findOnDevice({
  clientTxnId,
  amount,
  paymentMethod,
}: HandedOverPayment): Promise<RecordedSale | null> {
  if (!clientTxnId) return null
  const [row] = await queryRecords<RecordedPayment>('payments', 'client_txn_id = ?', [clientTxnId])
  if (!row) return null
  const { id, reference } = row
  return { payment: { id, reference, isLocal: true }, reference, amount, paymentMethod }
}

/** Records one payment, and goes on when the screen that began it is gone. */
export function createRecording(handedOver: HandedOverPayment, cart: CartStore) {
  const { clientTxnId, cartItems, pending, snippeCheckoutUrl } = handedOver
  const sold = cart.getState().items
  const isOfCart = ({ id }: CartLine) => sold.some((line) => line.id === id)
  // A split may be that of an earlier sale, paid to its end while the next customer's goods lie in the cart.
  const isCartPaid = pending !== 'split' || cartItems.length === 0 || cartItems.some(isOfCart)
  const earlier = findKeptPayment(clientTxnId)?.sale
  const progress = createStore<Progress>(() =>
    earlier ? { step: 'recorded', sale: earlier } : { step: 'recording' },
  )
  let isShown = false

  function finish(sale: RecordedSale) {
    keepOutcome(clientTxnId, sale)
    // Whichever way the cashier leaves, what is paid must not be charged again. The next cart is left alone.
    if (isCartPaid && sold.length > 0 && cart.getState().items === sold) cart.getState().clearCart()
    progress.setState({ step: 'recorded', sale })
  }

  async function finishWithoutBackend() {
    const sale = await findOnDevice(handedOver)
    if (sale && progress.getState().step === 'recording') finish(sale)
  }

  async function record() {
    progress.setState({ step: 'recording' })
    const timer = setInterval(() => void finishWithoutBackend(), PATIENCE_MS)
    try {
      const sale = await recordPayment(handedOver)
      if (!sale) return progress.setState({ step: 'part paid' })
      finish(sale)
      void saveReceiptRecordToDatabase(handedOver, sale)
    } catch (error) {
      console.error('[PaymentSuccess] recording failed', error)
      progress.setState({ step: 'failed' })
      askForRetry((error as Error).message || 'Payment recording failed.')
    } finally {
      clearInterval(timer)
    }
  }

  const askForRetry = (reason: string) =>
    showAlert('Payment Not Completed', reason, [
      { text: 'Retry', onPress: () => void record() },
      {
        text: 'Cancel',
        style: 'destructive',
        // By now the next sale may be under way.
        onPress: () => isShown && router.replace('/(auth)/(tabs)'),
      },
    ])

  return {
    progress,
    isCartPaid,
    /** Of the screen's first moment. Gives what is to be called at its last. */
    show() {
      isShown = true
      if (!earlier) {
        keepPayment(clientTxnId, cartItems)
        if (pending === 'snippe_session' && snippeCheckoutUrl) void openSnippeCheckout(snippeCheckoutUrl)
        void record()
      }
      return () => {
        isShown = false
      }
    },
  }
}
