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
import { ticketOfPayment } from './paid-ticket'
import { readPaymentSuccessParams } from './payment-success-params'
import { markRequestsSurplus } from './phone-requests/stored-requests'
import type { Progress, RecordedSale } from './progress'
import { saveReceiptRecordToDatabase } from './receipt-record'
import { type HandedOverPayment, recordPayment } from './record-payment'
import { openSnippeCheckout } from './snippe-payment'
import {
  forgetHandOver,
  leaveHandOver,
  markSeen,
  noticeOfHandOver,
  saveOutcome,
  saveRefusal,
  saveRetried,
  type StoredHandOver,
} from './stored-hand-over'
import { thisRun } from './this-run'

interface Surroundings {
  cart: CartStore
  router: { dismissTo: (route: '/(auth)/(tabs)') => void }
  alert: typeof showAlert
}

/** Money that an earlier run of the app has taken is in the drawer: it is recorded as of then, and no longer refused. */
const circumstancesOfEarlierRun = ({ run, takenAt, teamMemberId, origin, refusal }: StoredHandOver) =>
  run === thisRun
    ? undefined
    : { takenAt, origin, isMoneyTaken: !refusal, attribution: teamMemberId ? { teamMemberId } : null }

/** Records one payment, and goes on when the screen that began it is gone. */
export function createRecording(stored: StoredHandOver, { cart, router, alert }: Surroundings) {
  const { id, params, outcome, saleId, part } = stored
  const payment = readPaymentSuccessParams(params)
  const handedOver: HandedOverPayment = {
    ...payment,
    ...ticketOfPayment(payment, cart.getState()),
    clientTxnId: id,
    saleId,
    part,
    circumstances: circumstancesOfEarlierRun(stored),
  }
  const { cartItems, pending, snippeCheckoutUrl, ticketId } = handedOver
  const progress = createStore<Progress>(() => outcome ?? { step: 'recording' })
  let isShown = false

  /** A second payment leaves the cart alone: the first one empties it, and may have paid for less. */
  function endSale() {
    if (!progress.getState().sale?.payment?.isSecond) takePaidOff(cart, cartItems)
  }

  function reach(reached: Progress) {
    saveOutcome(stored, reached)
    progress.setState(reached)
  }

  /** Called when this device has saved the sale, and again when the backend has been tried. */
  function finish(sale: RecordedSale) {
    // If this is a second payment, the first may be a phone's whose request has yet to be recorded.
    const isJustPaid = progress.getState().step !== 'recorded' && !sale.payment?.isSecond
    if (isJustPaid) markRequestsSurplus(saleId, part?.splitId)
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
      // A sale closes its own ticket. This closes the ticket of a sale that was recorded without it.
      if (ticketId && sale.payment && !sale.payment.isSecond)
        await completeTicketPayment(ticketId, sale.payment.id)
      if (sale.isPart) return reach({ step: 'part paid', sale })
      finish(sale)
      void saveReceipt(sale)
    } catch (error) {
      console.error('[PaymentSuccess] recording failed', error)
      const reason = messageOf(error, 'Payment recording failed.')
      saveRefusal(stored, reason)
      progress.setState({ step: 'failed' })
      await askForRetry(reason)
    } finally {
      // Also when only a part is paid: the rest of the ticket is still to be charged.
      if (ticketId) returnTicketToOpenList(ticketId)
    }
  }

  function leave() {
    leaveHandOver(stored)
    // By now the next sale may be under way.
    if (isShown) router.dismissTo('/(auth)/(tabs)')
    isShown = false
  }

  function retry() {
    saveRetried(stored)
    void runRecordingIfPending()
  }

  function cancel() {
    leave()
    forgetHandOver(stored)
  }

  async function askForRetry(reason: string) {
    const title = 'Payment Not Completed'
    const notice = isShown
      ? [title, reason]
      : await noticeOfHandOver(stored, title, `is not recorded. ${reason}`)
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
    /** Goes on after a restart, without the screen. Asks the cashier about what was refused. */
    takeUp: () => (stored.refusal ? askForRetry(stored.refusal) : runRecordingIfPending()),
    /** Back to the sale screen, for good. */
    leave,
    /** Call it when the screen opens. Returns the function to call when the screen closes. */
    show() {
      isShown = true
      markSeen(stored)
      if (!outcome) {
        if (pending === 'snippe_session' && snippeCheckoutUrl) void openSnippeCheckout(snippeCheckoutUrl)
        void runRecordingIfPending()
      } else if (outcome.sale && !outcome.receiptId) void saveReceipt(outcome.sale)
      return () => {
        isShown = false
        // The cashier has seen it: the next start need not tell of it.
        if (progress.getState().step === 'recorded') leaveHandOver(stored)
      }
    },
  }
}

export type Recording = ReturnType<typeof createRecording>
