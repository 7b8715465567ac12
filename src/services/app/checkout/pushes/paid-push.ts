import { linesBeyond } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import {
  findTicketIdOf,
  hideTicketFromOpenList,
  returnTicketToOpenList,
} from '@/services/domain/cart/ticket-payment'
import { clientTxnIdOf } from '@/services/domain/payments/payment-record'
import type { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { tellUntilRead } from '@/services/platform/unread-notices'
import { formatMoney } from '@/store/format-currency'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { createSingleFlight } from '@/utils/single-flight'

import { ticketOfPayment } from '../paid-ticket'
import { type PaymentSuccessParams, sanitizeParams } from '../payment-success-params'
import {
  describePush,
  type KnownPush,
  findPush,
  forgetPush,
  isPartDue,
  isPushOf,
  markPushesSurplus,
  paysDuePart,
} from './kept-pushes'
import { metadataOf, noteOf, recordPushSale, recordUncounted } from './push-records'
import { orderIdOf } from './push-status'
import { askWhoseGoods, findSaleId } from './sale-id'
import { inTurnOfSale } from './saved-sale'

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

function findShownSheet({ key }: KnownPush): WaitingSheet | null {
  const sheet = waitingSheets.get(key)
  return sheet?.isShown() ? sheet : null
}

export function paramsOf(
  push: KnownPush,
  { cart }: Till,
  more: Record<string, unknown>,
): PaymentSuccessParams {
  const { sale } = push
  const { amount, paymentType, paymentMethod, customerId, customerName, source, discount = 0 } = sale
  const kenyan = push.gateway === 'kenya' && {
    pending: 'mobile_money',
    providerReference: orderIdOf(push),
    providerMetadata: JSON.stringify(metadataOf(push)),
  }
  return sanitizeParams({
    ...{ amount, paymentType, paymentMethod, customerId, customerName, source, discount, ...kenyan, ...more },
    ...ticketOfPayment(sale, cart.getState()),
    cartItems: JSON.stringify(sale.cartItems),
    customerPhone: sale.phone,
  })
}

const PAID_OTHERWISE = 'That was paid in another way already, so it counts as no sale. Give this money back.'

function tell({ alert }: Till, push: KnownPush, title: string, outcome: string): void {
  tellUntilRead(
    alert,
    title,
    `The customer has paid ${describePush(push)}. ${outcome}\n\nReference: ${push.reference}`,
  )
}

/**
 * What is recorded must not be charged again. What was rung up while the customer paid stays, and any other cart is the
 * next customer's.
 */
function endSaleOf(push: KnownPush, { cart, alert }: Till, { closesSheets = true } = {}): void {
  markPushesSurplus(push.saleId, push.part?.splitId, push.key)
  const { ctx, hasNextPart, giveUp } = useSplitPaymentStore.getState()
  // One that was begun meanwhile: what it has taken is to be given back. Paid to its end, it is a second payment.
  const isSplit = !push.part && isPushOf(push, findSaleId(ctx?.cartItems ?? []))
  if (isSplit && hasNextPart()) giveUp()
  function takePaidOff() {
    const { items, startOverWith } = cart.getState()
    if (!isPushOf(push, findSaleId(items))) return
    if (closesSheets) appEvents.emit('PAID_IN_BACKGROUND')
    startOverWith(linesBeyond(items, push.sale.cartItems))
  }
  askWhoseGoods(cart, alert, takePaidOff, [push])
}

async function recordSurplus(push: KnownPush, till: Till): Promise<void> {
  await recordUncounted(push, 'Paid Twice', PAID_OTHERWISE)
  tell(till, push, 'Paid Twice', PAID_OTHERWISE)
}

async function payWhole(push: KnownPush, till: Till): Promise<void> {
  const { id, reference, isSecond } = await recordPushSale(push)
  if (isSecond) return tell(till, push, 'Paid Twice', PAID_OTHERWISE)
  const sheet = findShownSheet(push)
  const params = paramsOf(push, till, { paymentId: id, reference })
  endSaleOf(push, till, { closesSheets: !sheet })
  if (sheet) sheet.handOver({ id, reference }, params)
  else tell(till, push, 'Payment Successful', 'The sale is recorded: do not charge it again.')
}

const PART_PAID = 'It is a part of the split in progress.'
const PAYS_NEXT =
  'What it was asked for was paid in another way meanwhile, so it pays the next part. If somebody else owes that one, take the money from them and give this back.'

function isCommitted({ reference }: KnownPush): boolean {
  const { results } = useSplitPaymentStore.getState()
  return results.some(({ clientTxnId }) => clientTxnId === clientTxnIdOf(reference))
}

async function payPart(push: KnownPush, till: Till): Promise<void> {
  const { amount, paymentType, paymentMethod, cartItems } = push.sale
  const split = useSplitPaymentStore.getState()
  const remark = isCommitted(push) || isPartDue(push) ? '' : `\n\n${PAYS_NEXT}`
  const tellPaid = (outcome: string) => tell(till, push, 'Payment Successful', outcome + remark)
  split.commitCurrentPart({
    ...{ amount, paymentType, paymentMethod, selectedNetwork: paymentMethod },
    note: noteOf(push),
    clientTxnId: clientTxnIdOf(push.reference),
    teamMemberId: push.attribution?.teamMemberId,
  })
  const sheet = findShownSheet(push)
  if (sheet) {
    const params = paramsOf(push, till, { pending: 'split', pushReference: push.reference })
    sheet.handOver({ id: '', reference: '' }, params)
    // Whoever waits may be charging the next guest, who has not paid anything.
    return remark ? tellPaid(PART_PAID) : undefined
  }

  appEvents.emit('PAID_IN_BACKGROUND')
  if (split.hasNextPart()) {
    const due = formatMoney(split.totalAmount - split.paidAmount())
    return tellPaid(`It is a part of the split in progress: ${due} is still due.`)
  }
  const ticketId = findTicketIdOf(cartItems)
  if (ticketId) hideTicketFromOpenList(ticketId)
  const isRecorded = await new Promise((resolve) => {
    const onKept = () => {
      // While the split still knows which pushes have paid it.
      markPushesSurplus(push.saleId, push.part?.splitId, push.key)
      resolve(true)
    }
    void split.finalizeAll(onKept, push.saleId ?? undefined).then(resolve)
  })
  if (ticketId) returnTicketToOpenList(ticketId)
  if (!isRecorded) return tellPaid(PART_PAID)
  endSaleOf(push, till)
  tellPaid('The sale is recorded: do not charge it again.')
}

async function settle(push: KnownPush, till: Till): Promise<void> {
  const { checkoutSessionId, ctx } = useSplitPaymentStore.getState()
  if (push.isSurplus) return recordSurplus(push, till)
  if (!push.part) return payWhole(push, till)
  if (isCommitted(push) || paysDuePart(push, findSaleId(ctx?.cartItems ?? []))) return payPart(push, till)
  if (push.part.splitId === checkoutSessionId) return recordSurplus(push, till)
  const outcome = 'Its split payment was given up, so it counts as no sale. Give this money back.'
  await recordUncounted(push, 'Unfinished', outcome)
  tell(till, push, 'Unfinished', outcome)
}

const settling = createSingleFlight<void>()

/** Turns a paid push into its sale, or its part of one, and lets the cashier know. When that throws, the push stays. */
export const settlePaidPush = (push: KnownPush, till: Till): Promise<void> =>
  settling.run(
    () =>
      inTurnOfSale(findPush(push)?.saleId ?? null, async () => {
        const kept = findPush(push)
        if (!kept) return
        await settle({ ...kept, reference: push.reference }, till)
        forgetPush(push)
      }),
    push.key,
  )
