/*
 * Turns a push that the customer has paid into a sale, or into one part of a split, and lets the
 * cashier know. Settling starts from the push as it is kept now and forgets it only after
 * everything has succeeded, so a failure can be tried again. The id for recording is derived from
 * the gateway's reference and thus stays the same on each attempt. A sheet that is still shown
 * takes the payment over; without one, the cart is dealt with here and an alert tells the outcome.
 */
import type { CartStore } from '@/services/domain/cart/cart-store'
import { toCents } from '@/services/domain/cart/split-parts'
import { findTicketIdOf, hideTicketFromOpenList } from '@/services/domain/cart/ticket-payment'
import { clientTxnIdOf } from '@/services/domain/payments/payment-record'
import { recordMorePaymentOption } from '@/services/domain/payments/record-sale'
import type { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { formatCurrency } from '@/store/format-currency'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { maskPhone } from '@/utils/mask-phone'
import { createSingleFlight } from '@/utils/single-flight'

import { returnTicketUnlessPaid } from '../paid-ticket'
import { type PaymentSuccessParams, sanitizeParams } from '../payment-success-params'
import { answerInTime } from '../record-at-once'
import {
  type AcceptedPush,
  findPush,
  forgetPush,
  isPartDue,
  isPushOf,
  markPushesSurplus,
  type PushSale,
} from './kept-pushes'
import { findSaleId } from './sale-id'

export interface Till {
  cart: CartStore
  alert: typeof showAlert
}

/** Where a cashier waits for a push. */
export interface WaitingSheet {
  isShown: () => boolean
  /** Takes the payment to the success screen. A part of a split has no id and no reference of its own. */
  handOver: (payment: { id: number | string; reference: string }, params: PaymentSuccessParams) => void
}

/** By the pushes' keys: the sheet that has asked last. */
export const waitingSheets = new Map<string, WaitingSheet>()

/**
 * A closed sheet stays in the map until its wait ends, so finding it there is not enough.
 */
function findShownSheet({ key }: AcceptedPush): WaitingSheet | null {
  const sheet = waitingSheets.get(key)
  return sheet?.isShown() ? sheet : null
}

const noteOf = ({ reference, sale }: AcceptedPush) =>
  [`Snippe mobile payment ${reference}`, sale.note].filter(Boolean).join(' - ')

/**
 * Values in more replace those of the sale, except the cart lines and the phone, which are set
 * after it.
 */
function paramsOf({ sale }: AcceptedPush, more: Record<string, unknown>): PaymentSuccessParams {
  const { amount, paymentType, paymentMethod, customerId, customerName, source, discount = 0 } = sale
  return sanitizeParams({
    ...{ amount, paymentType, paymentMethod, customerId, customerName, source, discount, ...more },
    cartItems: JSON.stringify(sale.cartItems),
    customerPhone: sale.phone,
  })
}

function tell({ alert }: Till, { sale, reference }: AcceptedPush, title: string, outcome: string): void {
  const payment = `${formatCurrency(sale.amount)} by ${sale.paymentType} (${maskPhone(sale.phone)})`
  alert(title, `The customer has paid ${payment}. ${outcome}\n\nReference: ${reference}`)
}

/** One sale, however often it is called for a push. Its lines name the ticket that is completed with it. */
function recordSale(push: AcceptedPush, goods: Pick<PushSale, 'cartItems' | 'discount' | 'discountId'>) {
  // The amount comes from the push, but lines and discount come from goods, so that money can also
  // be recorded without any lines.
  const { amount, paymentType, paymentMethod, customerId } = push.sale
  const { cartItems, discount: discountAmount, discountId } = goods
  return answerInTime((onKept) =>
    recordMorePaymentOption({
      ...{ amount, paymentType, customerId, cartItems, discountAmount, discountId },
      selectedNetwork: paymentMethod,
      note: noteOf(push),
      origin: push.origin,
      attribution: push.attribution,
      clientTxnId: clientTxnIdOf(push.reference),
      isMoneyTaken: true,
      onKept,
    }),
  )
}

const markOthersSurplus = ({ saleId, part, key }: AcceptedPush) =>
  markPushesSurplus(saleId, part?.splitId, key)

/** What is paid must not be charged again. Any other cart is the next customer's. */
function clearCartOf(push: AcceptedPush, total: number, { cart }: Till): void {
  const { items, total: cartTotal, clearCart } = cart.getState()
  if (!isPushOf(push, findSaleId(items, cart))) return
  // Sent whenever the cart holds this sale, even if its total has changed and it is kept.
  appEvents.emit('PAID_IN_BACKGROUND')
  // Compared in cents, because sums of decimals can differ slightly: 0.1 + 0.2 is not exactly 0.3.
  // A cart whose total has changed since the push is not cleared.
  if (toCents(cartTotal) === toCents(total)) clearCart()
}

async function payWhole(push: AcceptedPush, till: Till): Promise<void> {
  const { id, reference } = await recordSale(push, push.sale)
  // Comes after the recording: if that throws, the other pushes for this sale are left as they
  // were.
  markOthersSurplus(push)
  const sheet = findShownSheet(push)
  // From here the sheet is in charge, so the cart is not cleared and no alert is shown.
  if (sheet) return sheet.handOver({ id, reference }, paramsOf(push, { paymentId: id, reference }))
  clearCartOf(push, push.sale.amount, till)
  tell(till, push, 'Payment Successful', 'The sale is recorded: do not charge it again.')
}

async function payPart(push: AcceptedPush, till: Till): Promise<void> {
  const { paymentType, paymentMethod, cartItems } = push.sale
  const split = useSplitPaymentStore.getState()
  split.commitCurrentPart({
    ...{ paymentType, paymentMethod, selectedNetwork: paymentMethod },
    note: noteOf(push),
    clientTxnId: clientTxnIdOf(push.reference),
  })
  const sheet = findShownSheet(push)
  if (sheet) {
    const params = paramsOf(push, { pending: 'split', snippePaymentReference: push.reference })
    return sheet.handOver({ id: '', reference: '' }, params)
  }

  appEvents.emit('PAID_IN_BACKGROUND')
  const ticketId = findTicketIdOf(cartItems)
  if (ticketId) {
    hideTicketFromOpenList(ticketId)
    returnTicketUnlessPaid(ticketId)
  }
  // The wait ends by the callback given to finalizeAll or by its own promise, whichever resolves
  // first. So it also ends when finalizeAll returns without calling back. While another part is to
  // be paid, finalizeAll is not called.
  const isRecorded =
    !split.hasNextPart() && (await new Promise((resolve) => void split.finalizeAll(resolve).then(resolve)))
  if (!isRecorded) return tell(till, push, 'Payment Successful', 'It is a part of the split in progress.')
  markOthersSurplus(push)
  // The cart holds the whole sale, so it is compared with the split's total and not with this
  // part: parts of 2000 and 4000 match a cart of 6000.
  clearCartOf(push, split.totalAmount, till)
  tell(till, push, 'Payment Successful', 'The sale is recorded: do not charge it again.')
}

async function settle(push: AcceptedPush, till: Till): Promise<void> {
  const { checkoutSessionId, results } = useSplitPaymentStore.getState()
  const isOfSplit = push.part?.splitId === checkoutSessionId
  // A settlement that failed after its part was committed comes through here again. The part is
  // then no longer due, and without this check its own payment would be reported as paid twice.
  const isCommitted = results.some(({ clientTxnId }) => clientTxnId === clientTxnIdOf(push.reference))
  if (push.isSurplus || (isOfSplit && !isPartDue(push) && !isCommitted)) {
    const outcome = 'That was paid in another way already, so nothing more is recorded. Give this money back.'
    return tell(till, push, 'Paid Twice', outcome)
  }
  if (!push.part) return payWhole(push, till)
  if (isOfSplit) return payPart(push, till)
  // The money is taken, so it must be recorded. The lines are left out, as they would otherwise be
  // booked against an amount that is only a part.
  await recordSale(push, { cartItems: [] })
  tell(
    till,
    push,
    'Payment Successful',
    'Its split was given up, so it is recorded by itself, without items.',
  )
}

const settling = createSingleFlight<void>()

/** Turns a paid push into its sale, or its part of one, and lets the cashier know. When that throws, the push stays. */
export const settlePaidPush = (push: AcceptedPush, till: Till): Promise<void> =>
  settling.run(async () => {
    // Read again inside the run, since an earlier run may have settled and forgotten this push, or
    // it may have become surplus in the meantime.
    const kept = findPush(push)
    if (!kept) return
    await settle({ ...kept, reference: push.reference }, till)
    forgetPush(push)
  }, push.key)
