import { linesBeyond } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import {
  findTicketIdOf,
  hideTicketFromOpenList,
  returnTicketToOpenList,
} from '@/services/domain/cart/ticket-payment'
import { nameSale } from '@/services/domain/cart/whose-payment'
import { clientTxnIdOf, type RecordedPayment } from '@/services/domain/payments/payment-record'
import { PAID_WHOLE } from '@/services/domain/payments/unfinished-split'
import type { showAlert } from '@/services/platform/device/alert'
import { queryRecords } from '@/services/platform/database/records'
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
import { endSplitOfClosedTicket, noteSecondPayment } from '../closed-elsewhere'
import { ticketOfPayment } from '../paid-ticket'
import { type PaymentSuccessParams, sanitizeParams } from '../payment-success-params'
import { printUnseenSale } from '../print-sale'
import { findSplitOfRequest, findSplitOfSale } from '../split-of-sale'
import { metadataOf, noteOf, recordPhoneSale, recordUncounted } from './request-records'
import { orderIdOf } from './request-status'
import { askWhoseGoods, describeAsked, findSaleId, listOpenRequests } from './sale-id'
import { inTurnOfSale } from './saved-sale'
import {
  findDuePart,
  findPhoneRequest,
  forgetPhoneRequest,
  isCommitted,
  isPartDue,
  isRequestFor,
  markRequestsSurplus,
  noticeOf,
  paysDuePart,
  type TraceableRequest,
} from './stored-requests'

export interface Till {
  cart: CartStore
  alert: typeof showAlert
}

/** The payment sheet on which a cashier waits for a phone. */
export interface WaitingSheet {
  isShown: () => boolean
  /** The phone is to be asked again, whatever has become of the last request. */
  asksAgain?: boolean
  /** Gets the time at which the phone was asked, in epoch milliseconds. */
  showAskedAt?: (time: number) => void
  /** Takes the payment to the success screen. A part of a split has no id and no reference of its own. */
  handOver: (payment: { id: number | string; reference: string }, params: PaymentSuccessParams) => void
}

/** By the key of the request: the sheet that asked last. */
export const waitingSheets = new Map<string, WaitingSheet>()

function findShownSheet({ key }: TraceableRequest): WaitingSheet | null {
  const sheet = waitingSheets.get(key)
  return sheet?.isShown() ? sheet : null
}

export function paramsOf(
  request: TraceableRequest,
  { cart }: Till,
  more: Record<string, unknown>,
): PaymentSuccessParams {
  const { sale } = request
  const { amount, paymentType, paymentMethod, customerId, customerName, source, discount = 0 } = sale
  const kenyan = request.gateway === 'kenya' && {
    pending: 'mobile_money',
    providerReference: orderIdOf(request),
    providerMetadata: JSON.stringify(metadataOf(request)),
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

async function tell(
  { alert }: Till,
  request: TraceableRequest,
  title: string,
  outcome: string,
): Promise<void> {
  const notice = await noticeOf(
    request,
    title,
    (payment) => `The customer has paid ${payment}. ${outcome}\n\nReference: ${request.reference}`,
  )
  tellUntilRead(alert, ...notice)
}

/**
 * Takes what is paid out of the cart, so that it is not charged again. What was rung up meanwhile stays. Any other cart
 * is the next customer's.
 */
function endSaleOf(request: TraceableRequest, { cart, alert }: Till, { closesSheets = true } = {}): void {
  markRequestsSurplus(request.saleId, request.part?.splitId, request.key)
  // The cashier may have begun a split meanwhile: the parts paid so far are to be given back. If all are paid, it is
  // recorded as a second payment.
  const split = request.part ? undefined : findSplitOfSale(request.saleId)
  const { checkoutSessionId: atCounter, giveUp } = useSplitPaymentStore.getState()
  if (split && hasPartLeft(split)) giveUp(undefined, split.checkoutSessionId, PAID_WHOLE)
  function takeOutOfCart() {
    // Also with an empty cart: a split that came back after a restart has its payment sheet open all the same.
    if (closesSheets) appEvents.emit('PAID_IN_BACKGROUND', request.saleId)
    const { items, startOverWith } = cart.getState()
    if (isRequestFor(request, findSaleId(items)))
      return startOverWith(linesBeyond(items, request.sale.cartItems), request.sale)
    // A split that came back after a restart has its lines, but the cart is empty. The unpaid lines go into the cart.
    if (items.length > 0 || split?.checkoutSessionId !== atCounter || !split?.ctx) return
    const { cartItems = [], customerId } = split.ctx
    startOverWith(linesBeyond(cartItems, request.sale.cartItems))
    if (customerId && cart.getState().items.length > 0)
      cart.setState({ selectedCustomer: { id: customerId } })
  }
  askWhoseGoods(cart, alert, takeOutOfCart, [request])
}

async function recordSurplus(request: TraceableRequest, till: Till): Promise<void> {
  await recordUncounted(request, 'Paid Twice', PAID_OTHERWISE)
  void noteSecondPayment(request).catch((error) =>
    console.warn('[PhoneRequests] The other register does not know:', error),
  )
  await tell(till, request, 'Paid Twice', PAID_OTHERWISE)
}

/** The backend then stores this payment as the second one, and the ticket's sync tells the cashier. */
async function isPaidElsewhere({ sale, reference }: TraceableRequest): Promise<boolean> {
  const ticketId = findTicketIdOf(sale.cartItems)
  const ticket = ticketId ? await findTicketInTime(ticketId) : null
  if (ticket?.status !== 'completed') return false
  return (await queryRecords('payments', 'client_txn_id = ?', [clientTxnIdOf(reference)])).length === 0
}

async function payWhole(request: TraceableRequest, till: Till): Promise<void> {
  const isToldBySync = await isPaidElsewhere(request)
  const payment = await recordPhoneSale(request)
  const { id, reference } = payment
  if (payment.isSecond) return tell(till, request, 'Paid Twice', PAID_OTHERWISE)
  if (isToldBySync) return endSaleOf(request, till)
  const sheet = findShownSheet(request)
  const params = paramsOf(request, till, { paymentId: id, reference })
  const { items } = till.cart.getState()
  const lines = isRequestFor(request, findSaleId(items))
    ? items
    : findSplitOfSale(request.saleId)?.ctx?.cartItems
  const added = linesBeyond(lines ?? [], request.sale.cartItems)
  endSaleOf(request, till, { closesSheets: !sheet })
  if (sheet) return sheet.handOver({ id, reference }, params)
  void printUnseenSale({ cartItems: request.sale.cartItems, saleId: request.saleId }, payment)
  const rest = added.length > 0 ? ` Added since then, and still to be paid: ${await nameSale(added)}.` : ''
  await tell(till, request, 'Payment Successful', `The sale is recorded: do not charge it again.${rest}`)
}

const PART_PAID = 'It is a part of a split payment.'
const PAYS_NEXT =
  'What it was asked for was paid in another way meanwhile, so it pays the next part. If somebody else owes that one, take the money from them and give this back.'

/**
 * Several guests may be asked at once, all for the next part. When another guest's phone has paid that part, this money
 * is for the part after it, as everybody expects.
 */
function wasAskedWithOthers(
  { part, sale }: TraceableRequest,
  { checkoutSessionId, results }: SplitPayment,
): boolean {
  const { phone } = (part?.splitId === checkoutSessionId && results[part?.index ?? 0]) || {}
  return phone !== undefined && phone !== sale.phone
}

/** Pays a part of this split, even if another customer's is at the counter by now. */
async function payPart(request: TraceableRequest, split: SplitPayment, till: Till): Promise<void> {
  const { amount, paymentType, paymentMethod, cartItems } = request.sale
  const { checkoutSessionId: splitId } = split
  const { commitCurrentPart, finalizeAll } = useSplitPaymentStore.getState()
  const isExpected = isCommitted(request) || isPartDue(request) || wasAskedWithOthers(request, split)
  const remark = isExpected ? '' : `\n\n${PAYS_NEXT}`
  const tellPaid = (outcome: string) => tell(till, request, 'Payment Successful', outcome + remark)
  const paid = {
    amount,
    paymentType,
    paymentMethod,
    selectedNetwork: paymentMethod,
    note: noteOf(request),
    phone: request.sale.phone,
    clientTxnId: clientTxnIdOf(request.reference),
    teamMemberId: request.attribution?.teamMemberId,
  }
  commitCurrentPart(paid, splitId)
  const sheet = findShownSheet(request)
  if (sheet) {
    const params = paramsOf(request, till, { pending: 'split', pushReference: request.reference })
    sheet.handOver({ id: '', reference: '' }, params)
    // The sheet may already wait for the next guest, who has not paid anything.
    return remark ? tellPaid(PART_PAID) : undefined
  }

  appEvents.emit('PAID_IN_BACKGROUND', request.saleId)
  const now = findSplit(splitId)
  if (now && hasPartLeft(now)) {
    const due = formatMoney(now.totalAmount - paidAmountOf(now))
    const asked = describeAsked(listOpenRequests(cartItems).filter(({ key }) => key !== request.key))
    return tellPaid(`It is a part of a split payment: ${due} is still due. ${asked}`.trimEnd())
  }
  const ticketId = findTicketIdOf(cartItems)
  if (ticketId) hideTicketFromOpenList(ticketId)
  const payment = await new Promise<RecordedPayment | null>((resolve) => {
    const onSaved = (saved: RecordedPayment) => {
      // Before the split is gone: it knows which requests have paid it.
      markRequestsSurplus(request.saleId, request.part?.splitId, request.key)
      resolve(saved)
    }
    void finalizeAll(onSaved, request.saleId ?? undefined, splitId).then(resolve)
  })
  if (ticketId) returnTicketToOpenList(ticketId)
  if (!payment) return tellPaid(PART_PAID)
  endSaleOf(request, till)
  const sold = split.ctx?.cartItems ?? cartItems
  void printUnseenSale({ cartItems: sold, saleId: request.saleId, part: findDuePart(split) }, payment)
  await tellPaid('The sale is recorded: do not charge it again.')
}

/** Whether another register has closed its ticket. If so, ends the split. */
async function isClosedElsewhere(request: TraceableRequest): Promise<boolean> {
  const ticketId = findTicketIdOf(request.sale.cartItems)
  if (!ticketId || !findSplitOfRequest(request) || isCommitted(request)) return false
  const ticket = await findTicketInTime(ticketId)
  if (ticket) endSplitOfClosedTicket(ticket)
  return !findSplitOfRequest(request)
}

async function settle(request: TraceableRequest, till: Till): Promise<void> {
  if (request.isSurplus) return recordSurplus(request, till)
  if (!request.part) return payWhole(request, till)
  if (await isClosedElsewhere(request)) return settle({ ...request, ...findPhoneRequest(request) }, till)
  const split = findSplitOfRequest(request)
  if (split && (isCommitted(request) || paysDuePart(request, split))) return payPart(request, split, till)
  if (split?.checkoutSessionId === request.part.splitId) return recordSurplus(request, till)
  const outcome = 'Its split payment was given up, so it counts as no sale. Give this money back.'
  await recordUncounted(request, 'Unfinished', outcome)
  await tell(till, request, 'Unfinished', outcome)
}

const settling = createSingleFlight<void>()

/**
 * Records what the phone has paid, a sale or a part of one, and tells the cashier. When that throws, the request stays
 * for another try.
 */
export const settlePaidRequest = (request: TraceableRequest, till: Till): Promise<void> =>
  settling.run(
    () =>
      inTurnOfSale(findPhoneRequest(request)?.saleId ?? null, async () => {
        const saved = findPhoneRequest(request)
        if (!saved) return
        await settle({ ...saved, reference: request.reference }, till)
        forgetPhoneRequest(request)
      }),
    request.key,
  )
