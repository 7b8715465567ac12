import { describePayment, nameSale, titleFor } from '@/services/domain/cart/whose-payment'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import type { PaymentAttributionOverride } from '@/services/domain/payments/attribution'
import type { SaleOrigin } from '@/services/domain/payments/make-sale'
import { clientTxnIdOf } from '@/services/domain/payments/payment-record'
import type { SnippeMobileRequest } from '@/services/domain/payments/snippe/snippe-service'
import { NO_ROOM } from '@/services/platform/database/damage'
import { getCachedUserId } from '@/services/platform/database/engine'
import { kvStorage } from '@/services/platform/kv-storage'
import {
  amountDueOf,
  findSplit,
  hasPartLeft,
  listSplits,
  type SplitPayment,
  useSplitPaymentStore,
} from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'
import { toCents } from '@/utils/money'

// A customer may pay long after the cashier has stopped waiting. So every request to a phone is stored on this device
// with its whole sale, from before it is sent until it is clear how it ended.

export interface PhoneSale {
  /** With a split, of the part. */
  amount: number
  cartItems: CartLine[]
  paymentType: string
  paymentMethod: string
  paymentCategory?: string
  source?: string
  customerId?: string
  customerName: string
  customerEmail?: string | null
  /** With the country's code. */
  phone: string
  discount?: number
  discountId?: string
  note?: string
}

export interface PartOfSplit {
  splitId: string
  index: number
}

interface BaseRequest {
  /** Our own id for it, which the gateway gets too. */
  key: string
  sale: PhoneSale
  saleId: string | null
  /** Epoch milliseconds. */
  sentAt: number
  origin: SaleOrigin
  attribution: PaymentAttributionOverride | null
  /** The part of a split that it pays. */
  part: PartOfSplit | null
  /** Which start of the app sent it: see `thisRun`. */
  run: string
  /** Its sale has been paid in another way meanwhile. */
  isSurplus?: boolean
  /** When the gateway said no, in epoch milliseconds. Some take the money after all. */
  refusedAt?: number
}

export interface SnippePhoneRequest extends BaseRequest {
  gateway: 'snippe'
  request: SnippeMobileRequest
  /** The gateway's, once it has answered. */
  reference?: string
  /** It got no answer, and is recorded as unconfirmed. */
  isReported?: boolean
}

export interface KenyanPhoneRequest extends BaseRequest {
  gateway: 'kenya'
  provider: string
  reference: string
  /** Once the gateway has accepted it. */
  response?: Record<string, unknown>
}

export type PhoneRequest = SnippePhoneRequest | KenyanPhoneRequest

/** One that its gateway can be asked about. */
export type TraceableRequest = PhoneRequest & { reference: string }

export const hasReference = (request: PhoneRequest): request is TraceableRequest => Boolean(request.reference)

// Not a scoped key: a sign-out deletes those, and a refused session signs out at any moment. `pushes` is the name in the
// storage of registers in use.
const storageKey = (userId: string | null) => `pushes:${userId}`

export const listPhoneRequests = (userId = getCachedUserId()): PhoneRequest[] =>
  kvStorage.getList<PhoneRequest>(storageKey(userId))

/** As it is now. Undefined once it has ended, or while another account is signed in. */
export const findPhoneRequest = ({ key }: PhoneRequest): PhoneRequest | undefined =>
  listPhoneRequests().find((request) => request.key === key)

/** False when the disk has no room for it. */
const change = ({ origin }: PhoneRequest, edit: (requests: PhoneRequest[]) => PhoneRequest[]): boolean =>
  kvStorage.setJSON(storageKey(origin.userId), edit(listPhoneRequests(origin.userId)))

/** The goods may be in no cart and on no ticket by then. */
export const STILL_DUE = 'The sale is not recorded: charge it again.'

/** Says whose payment it is. */
export async function noticeOf(
  { sale }: Pick<PhoneRequest, 'sale'>,
  title: string,
  tell: (payment: string) => string,
): Promise<[title: string, message: string]> {
  const whose = await nameSale(sale.cartItems)
  return [titleFor(whose, title), tell(`${describePayment(sale)} for "${whose}"`)]
}

/** Throws when the disk is full: after a restart nobody would know what the phone has paid for. */
export function savePhoneRequest(request: PhoneRequest): void {
  if (change(request, (requests) => [...requests.filter(({ key }) => key !== request.key), request])) return
  forgetPhoneRequest(request)
  throw new Error(NO_ROOM)
}

export function updatePhoneRequest(
  request: PhoneRequest,
  changes: Partial<Omit<SnippePhoneRequest, 'gateway'> & Omit<KenyanPhoneRequest, 'gateway'>>,
): void {
  change(request, (requests) =>
    requests.map((saved) => (saved.key === request.key ? { ...saved, ...changes } : saved)),
  )
}

export function forgetPhoneRequest(request: PhoneRequest): void {
  change(request, (requests) => requests.filter(({ key }) => key !== request.key))
}

/** The part that is to be paid next. */
export function findDuePart(split: SplitPayment = useSplitPaymentStore.getState()): PartOfSplit | null {
  const { isActive, checkoutSessionId: splitId, results } = split
  return isActive && splitId ? { splitId, index: results.length } : null
}

/** From now on it is checked less often, in case the gateway takes the money after all. */
export const noteRefusal = (request: PhoneRequest): void =>
  updatePhoneRequest(request, { refusedAt: Date.now() })

/** Whether its part is the next to be paid. A whole sale is due while no split is at the counter. */
export const isPartDue = ({ part }: { part: PartOfSplit | null }): boolean =>
  part ? findSplit(part.splitId)?.results.length === part.index : findDuePart() === null

export const isRequestFor = (request: PhoneRequest, saleId: string | null): boolean =>
  saleId !== null && request.saleId === saleId

/**
 * Whether its money can pay the part that is due now. That may be another part than the phone was asked for, if
 * somebody has paid that one in cash meanwhile.
 */
export const paysDuePart = ({ part, sale }: PhoneRequest, split: SplitPayment): boolean =>
  part !== null && hasPartLeft(split) && toCents(sale.amount) <= toCents(amountDueOf(split))

const goodsOf = (lines: readonly CartLine[]): string =>
  lines
    .map(({ variation_id, quantity }) => `${variation_id}:${quantity}`)
    .sort()
    .join()

/**
 * The earlier requests for what is to be paid now. A restart empties the cart, so a sale that is rung up again is
 * recognised by its phone number and goods. In a split, another number means another guest.
 */
export function listEarlierRequests(sale: PhoneSale, saleId: string | null): PhoneRequest[] {
  const split = useSplitPaymentStore.getState()
  const isOfSplit = (request: PhoneRequest) =>
    request.part?.splitId === split.checkoutSessionId || isRequestFor(request, saleId)
  const isRungUpAgain = ({ sale: earlier }: PhoneRequest) =>
    earlier.phone === sale.phone &&
    goodsOf(earlier.cartItems) === goodsOf(sale.cartItems) &&
    findTicketIdOf(earlier.cartItems) === findTicketIdOf(sale.cartItems)
  return listPhoneRequests().filter(
    (request) =>
      !request.isSurplus &&
      toCents(request.sale.amount) === toCents(sale.amount) &&
      (request.part
        ? isOfSplit(request) &&
          paysDuePart(request, split) &&
          (isPartDue(request) || request.sale.phone === sale.phone)
        : isPartDue(request) && (isRequestFor(request, saleId) || isRungUpAgain(request))),
  )
}

/** Whether its money is among the paid parts of a split in progress. */
export const isCommitted = ({ reference }: TraceableRequest): boolean =>
  listSplits().some(({ results }) =>
    results.some(({ clientTxnId }) => clientTxnId === clientTxnIdOf(reference)),
  )

/**
 * Call it when the sale, or its split, is paid: what a phone still pays for it is to be given back, and is no second
 * sale.
 */
export function markRequestsSurplus(saleId: string | null, splitId?: string | null, paidBy?: string): void {
  const hasPaid = (request: PhoneRequest) => hasReference(request) && isCommitted(request)
  for (const request of listPhoneRequests().filter(({ key }) => key !== paidBy)) {
    if (!isRequestFor(request, saleId) && !(splitId && request.part?.splitId === splitId)) continue
    if (hasPaid(request)) forgetPhoneRequest(request)
    else updatePhoneRequest(request, { isSurplus: true })
  }
}
