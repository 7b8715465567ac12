import { linesBeyond } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import {
  findTicketIdOf,
  hideTicketFromOpenList,
  returnTicketToOpenList,
} from '@/services/domain/cart/ticket-payment'
import { nameSale } from '@/services/domain/cart/whose-payment'
import { clientTxnIdOf } from '@/services/domain/payments/payment-record'
import { PAID_WHOLE } from '@/services/domain/payments/unfinished-split'
import type { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { tellUntilRead } from '@/services/platform/unread-notices'
import { formatMoney } from '@/store/format-currency'
import {
  findSplit,
  hasPartLeft,
  paidAmountOf,
  type SplitPayment,
  useSplitPaymentStore,
} from '@/store/useSplitPaymentStore'
import { createSingleFlight } from '@/utils/single-flight'

import { findTicketInTime } from '../../latest-ticket'
import { endSplitOfClosed, tellFirstPaid } from '../closed-elsewhere'
import { ticketOfPayment } from '../paid-ticket'
import { type PaymentSuccessParams, sanitizeParams } from '../payment-success-params'
import { findSplitOfPush, findSplitOfSale } from '../split-of-sale'
import {
  type KnownPush,
  findPush,
  forgetPush,
  isCommitted,
  isPartDue,
  isPushOf,
  markPushesSurplus,
  noticeOf,
  paysDuePart,
} from './kept-pushes'
import { metadataOf, noteOf, recordPushSale, recordUncounted } from './push-records'
import { orderIdOf } from './push-status'
import { askWhoseGoods, describeAsked, findSaleId, listPushesOf } from './sale-id'
import { inTurnOfSale } from './saved-sale'

export interface Till {
  cart: CartStore
  alert: typeof showAlert
}

/** Where a cashier waits for a push. */
export interface WaitingSheet {
  isShown: () => boolean
  /** The cashier wants another question on the phone, whatever has become of the last one. */
  asksAgain?: boolean
  /** Epoch milliseconds at which the phone was asked for what is awaited now. */
  showAskedAt?: (time: number) => void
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
    amount,
    paymentType,
    paymentMethod,
    customerId,
    customerName,
    source,
    discount,
    ...kenyan,
    ...more,
    ...ticketOfPayment(sale, cart.getState()),
    cartItems: JSON.stringify(sale.cartItems),
    customerPhone: sale.phone,
  })
}

const PAID_OTHERWISE = 'That was paid in another way already, so it counts as no sale. Give this money back.'

async function tell({ alert }: Till, push: KnownPush, title: string, outcome: string): Promise<void> {
  const notice = await noticeOf(
    push,
    title,
    (payment) => `The customer has paid ${payment}. ${outcome}\n\nReference: ${push.reference}`,
  )
  tellUntilRead(alert, ...notice)
}

/**
 * What is recorded must not be charged again. What was rung up while the customer paid stays, and any other cart is the
 * next customer's.
 */
function endSaleOf(push: KnownPush, { cart, alert }: Till, { closesSheets = true } = {}): void {
  markPushesSurplus(push.saleId, push.part?.splitId, push.key)
  // One that was begun meanwhile: what it has taken is to be given back. Paid to its end, it is a second payment.
  const split = push.part ? undefined : findSplitOfSale(push.saleId)
  const { checkoutSessionId: atCounter, giveUp } = useSplitPaymentStore.getState()
  if (split && hasPartLeft(split)) giveUp(undefined, split.checkoutSessionId, PAID_WHOLE)
  function takePaidOff() {
    // After a restart in a split, the sheet is there without the cart.
    if (closesSheets) appEvents.emit('PAID_IN_BACKGROUND', push.saleId)
    const { items, startOverWith } = cart.getState()
    if (isPushOf(push, findSaleId(items))) return startOverWith(linesBeyond(items, push.sale.cartItems))
    // So has one that was taken up again after another customer.
    if (items.length > 0 || split?.checkoutSessionId !== atCounter || !split?.ctx) return
    const { cartItems = [], customerId } = split.ctx
    startOverWith(linesBeyond(cartItems, push.sale.cartItems))
    if (customerId && cart.getState().items.length > 0)
      cart.setState({ selectedCustomer: { id: customerId } })
  }
  askWhoseGoods(cart, alert, takePaidOff, [push])
}

async function recordSurplus(push: KnownPush, till: Till): Promise<void> {
  await recordUncounted(push, 'Paid Twice', PAID_OTHERWISE)
  void tellFirstPaid(push).catch((error) => console.warn('[pushes] The other register does not know:', error))
  await tell(till, push, 'Paid Twice', PAID_OTHERWISE)
}

async function payWhole(push: KnownPush, till: Till): Promise<void> {
  const { id, reference, isSecond } = await recordPushSale(push)
  if (isSecond) return tell(till, push, 'Paid Twice', PAID_OTHERWISE)
  const sheet = findShownSheet(push)
  const params = paramsOf(push, till, { paymentId: id, reference })
  const { items } = till.cart.getState()
  const held = isPushOf(push, findSaleId(items)) ? items : findSplitOfSale(push.saleId)?.ctx?.cartItems
  const added = linesBeyond(held ?? [], push.sale.cartItems)
  endSaleOf(push, till, { closesSheets: !sheet })
  if (sheet) return sheet.handOver({ id, reference }, params)
  const rest = added.length > 0 ? ` Added since then, and still to be paid: ${await nameSale(added)}.` : ''
  await tell(till, push, 'Payment Successful', `The sale is recorded: do not charge it again.${rest}`)
}

const PART_PAID = 'It is a part of a split payment.'
const PAYS_NEXT =
  'What it was asked for was paid in another way meanwhile, so it pays the next part. If somebody else owes that one, take the money from them and give this back.'

/** Several guests may be asked at once, each for the next part. */
function wasAskedWithOthers(
  { part, sale }: KnownPush,
  { checkoutSessionId, results }: SplitPayment,
): boolean {
  const { phone } = (part?.splitId === checkoutSessionId && results[part?.index ?? 0]) || {}
  return phone !== undefined && phone !== sale.phone
}

/** Also while another customer is at the counter. */
async function payPart(push: KnownPush, split: SplitPayment, till: Till): Promise<void> {
  const { amount, paymentType, paymentMethod, cartItems } = push.sale
  const { checkoutSessionId: splitId } = split
  const { commitCurrentPart, finalizeAll } = useSplitPaymentStore.getState()
  const isExpected = isCommitted(push) || isPartDue(push) || wasAskedWithOthers(push, split)
  const remark = isExpected ? '' : `\n\n${PAYS_NEXT}`
  const tellPaid = (outcome: string) => tell(till, push, 'Payment Successful', outcome + remark)
  const paid = {
    amount,
    paymentType,
    paymentMethod,
    selectedNetwork: paymentMethod,
    note: noteOf(push),
    phone: push.sale.phone,
    clientTxnId: clientTxnIdOf(push.reference),
    teamMemberId: push.attribution?.teamMemberId,
  }
  commitCurrentPart(paid, splitId)
  const sheet = findShownSheet(push)
  if (sheet) {
    const params = paramsOf(push, till, { pending: 'split', pushReference: push.reference })
    sheet.handOver({ id: '', reference: '' }, params)
    // Whoever waits may be charging the next guest, who has not paid anything.
    return remark ? tellPaid(PART_PAID) : undefined
  }

  appEvents.emit('PAID_IN_BACKGROUND', push.saleId)
  const now = findSplit(splitId)
  if (now && hasPartLeft(now)) {
    const due = formatMoney(now.totalAmount - paidAmountOf(now))
    const asked = describeAsked(listPushesOf(cartItems).filter(({ key }) => key !== push.key))
    return tellPaid(`It is a part of a split payment: ${due} is still due. ${asked}`.trimEnd())
  }
  const ticketId = findTicketIdOf(cartItems)
  if (ticketId) hideTicketFromOpenList(ticketId)
  const isRecorded = await new Promise((resolve) => {
    const onKept = () => {
      // While the split still knows which pushes have paid it.
      markPushesSurplus(push.saleId, push.part?.splitId, push.key)
      resolve(true)
    }
    void finalizeAll(onKept, push.saleId ?? undefined, splitId).then(resolve)
  })
  if (ticketId) returnTicketToOpenList(ticketId)
  if (!isRecorded) return tellPaid(PART_PAID)
  endSaleOf(push, till)
  await tellPaid('The sale is recorded: do not charge it again.')
}

/** Ends the split of such a ticket. */
async function isClosedElsewhere(push: KnownPush): Promise<boolean> {
  const ticketId = findTicketIdOf(push.sale.cartItems)
  if (!ticketId || !findSplitOfPush(push) || isCommitted(push)) return false
  const ticket = await findTicketInTime(ticketId)
  if (ticket) endSplitOfClosed(ticket)
  return !findSplitOfPush(push)
}

async function settle(push: KnownPush, till: Till): Promise<void> {
  if (push.isSurplus) return recordSurplus(push, till)
  if (!push.part) return payWhole(push, till)
  if (await isClosedElsewhere(push)) return settle({ ...push, ...findPush(push) }, till)
  const split = findSplitOfPush(push)
  if (split && (isCommitted(push) || paysDuePart(push, split))) return payPart(push, split, till)
  if (split?.checkoutSessionId === push.part.splitId) return recordSurplus(push, till)
  const outcome = 'Its split payment was given up, so it counts as no sale. Give this money back.'
  await recordUncounted(push, 'Unfinished', outcome)
  await tell(till, push, 'Unfinished', outcome)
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
