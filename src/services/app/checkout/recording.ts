import { createStore } from 'zustand/vanilla'

import type { CartStore } from '@/services/domain/cart/cart-store'
import {
  completeTicketPayment,
  hideTicketFromOpenList,
  returnTicketToOpenList,
} from '@/services/domain/cart/ticket-payment'
import type { showAlert } from '@/services/platform/device/alert'
import { messageOf } from '@/utils/errors'

import { takePaidOff } from './end-sale'
import {
  forgetHandOver,
  keepOutcome,
  keepRefusal,
  keepRetried,
  type KeptHandOver,
  leaveHandOver,
  markSeen,
  noticeOfHandOver,
} from './kept-hand-over'
import { ticketOfPayment } from './paid-ticket'
import { readPaymentSuccessParams } from './payment-success-params'
import { saveReceiptRecordToDatabase } from './receipt-record'
import type { Progress, RecordedSale } from './progress'
import { type HandedOverPayment, recordPayment } from './record-payment'
import { openSnippeCheckout } from './snippe-payment'
import { thisRun } from './this-run'
import { markPushesSurplus } from './pushes/kept-pushes'

interface Surroundings {
  cart: CartStore
  router: { dismissTo: (route: '/(auth)/(tabs)') => void }
  alert: typeof showAlert
}

/** The money of an earlier run keeps its time and its cashier. In the drawer as it is, nothing refuses it any more. */
const circumstancesOf = ({ run, takenAt, teamMemberId, origin, refusal }: KeptHandOver) =>
  run === thisRun
    ? undefined
    : { takenAt, origin, isMoneyTaken: !refusal, attribution: teamMemberId ? { teamMemberId } : null }

/** Records one payment, and goes on when the screen that began it is gone. */
export function createRecording(kept: KeptHandOver, { cart, router, alert }: Surroundings) {
  const { id, params, outcome, saleId, part } = kept
  const given = readPaymentSuccessParams(params)
  const handedOver: HandedOverPayment = {
    ...given,
    ...ticketOfPayment(given, cart.getState()),
    clientTxnId: id,
    saleId,
    part,
    circumstances: circumstancesOf(kept),
  }
  const { cartItems, pending, snippeCheckoutUrl, ticketId } = handedOver
  const progress = createStore<Progress>(() => outcome ?? { step: 'recording' })
  let isShown = false

  /** What a second payment was for leaves the cart with the first one, which may have paid less. */
  function endSale() {
    if (!progress.getState().sale?.payment?.isSecond) takePaidOff(cart, cartItems)
  }

  function reach(reached: Progress) {
    keepOutcome(kept, reached)
    progress.setState(reached)
  }

  function finish(sale: RecordedSale) {
    // After a second payment the first may be such a push, which is still to be settled.
    const isFirst = progress.getState().step !== 'recorded' && !sale.payment?.isSecond
    if (isFirst) markPushesSurplus(saleId, part?.splitId)
    reach({ step: 'recorded', sale })
    // Whichever way the cashier leaves, what is paid must not be charged again.
    endSale()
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
      if (ticketId && sale.payment && !sale.payment.isSecond)
        await completeTicketPayment(ticketId, sale.payment.id)
      if (sale.isPart) return reach({ step: 'part paid', sale })
      finish(sale)
      void saveReceipt(sale)
    } catch (error) {
      console.error('[PaymentSuccess] recording failed', error)
      const reason = messageOf(error, 'Payment recording failed.')
      keepRefusal(kept, reason)
      progress.setState({ step: 'failed' })
      await askForRetry(reason)
    } finally {
      // Also when a part is paid: the rest of it is still to be charged.
      if (ticketId) returnTicketToOpenList(ticketId)
    }
  }

  function leave() {
    leaveHandOver(kept)
    // By now the next sale may be under way.
    if (isShown) router.dismissTo('/(auth)/(tabs)')
    isShown = false
  }

  function retry() {
    keepRetried(kept)
    void runRecordingIfPending()
  }

  function cancel() {
    leave()
    forgetHandOver(kept)
  }

  async function askForRetry(reason: string) {
    const title = 'Payment Not Completed'
    const notice = isShown
      ? [title, reason]
      : await noticeOfHandOver(kept, title, `is not recorded. ${reason}`)
    alert(notice[0]!, notice[1], [
      { text: 'Retry', onPress: retry },
      { text: 'Cancel', style: 'destructive', onPress: cancel },
    ])
  }

  return {
    handedOver,
    progress,
    /** Leaves in the cart what is still to be charged. */
    endSale,
    /** Without the screen, when the app has ended beneath it. What was refused is for the cashier to say. */
    takeUp: () => (kept.refusal ? askForRetry(kept.refusal) : runRecordingIfPending()),
    /** Back to the sale screen, for good. */
    leave,
    /** Of the screen's first moment. Gives what is to be called at its last. */
    show() {
      isShown = true
      markSeen(kept)
      if (!outcome) {
        if (pending === 'snippe_session' && snippeCheckoutUrl) void openSnippeCheckout(snippeCheckoutUrl)
        void runRecordingIfPending()
      } else if (outcome.sale && !outcome.receiptId) void saveReceipt(outcome.sale)
      return () => {
        isShown = false
        // The cashier has seen it: the next start need not tell of it.
        if (progress.getState().step === 'recorded') leaveHandOver(kept)
      }
    },
  }
}

export type Recording = ReturnType<typeof createRecording>
