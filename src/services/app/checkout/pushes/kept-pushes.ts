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

// A customer may pay long after the cashier has stopped waiting. So every push is kept on this device, with its whole
// sale, from before it leaves until it is known how it ended.

export interface PushSale {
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

interface KeptPush {
  /** Our own name for it, which the gateway is given. */
  key: string
  sale: PushSale
  saleId: string | null
  /** Epoch milliseconds. */
  sentAt: number
  origin: SaleOrigin
  attribution: PaymentAttributionOverride | null
  /** The part of a split that it pays. */
  part: PartOfSplit | null
  run: string
  /** Its sale has been paid in another way meanwhile. */
  isSurplus?: boolean
  /** Epoch milliseconds. Some gateways say no, and take the money after all. */
  refusedAt?: number
}

export interface SnippePush extends KeptPush {
  gateway: 'snippe'
  request: SnippeMobileRequest
  /** The gateway's, once it has answered. */
  reference?: string
  /** It has got no answer, and stands among the transactions as such. */
  isReported?: boolean
}

export interface KenyanPush extends KeptPush {
  gateway: 'kenya'
  provider: string
  reference: string
  /** Once the gateway has accepted it. */
  response?: Record<string, unknown>
}

export type Push = SnippePush | KenyanPush

/** One that its gateway can be asked about. */
export type KnownPush = Push & { reference: string }

export const hasReference = (push: Push): push is KnownPush => Boolean(push.reference)

// Not a scoped key: those go at a sign-out, which a refused session brings about at any moment.
const storageKey = (userId: string | null) => `pushes:${userId}`

export const listPushes = (userId = getCachedUserId()): Push[] => kvStorage.getList<Push>(storageKey(userId))

/** As it is now. None once it has ended, or while another account has the register. */
export const findPush = ({ key }: Push): Push | undefined => listPushes().find((push) => push.key === key)

/** False when the disk has no room for it. */
const change = ({ origin }: Push, edit: (pushes: Push[]) => Push[]): boolean =>
  kvStorage.setJSON(storageKey(origin.userId), edit(listPushes(origin.userId)))

/** Says whose payment it is. */
export async function noticeOf(
  { sale }: Pick<Push, 'sale'>,
  title: string,
  tell: (payment: string) => string,
): Promise<[title: string, message: string]> {
  const whose = await nameSale(sale.cartItems)
  return [titleFor(whose, title), tell(`${describePayment(sale)} for "${whose}"`)]
}

/** Throws when it would not outlast the app: nobody would then know of the money that it brings. */
export function keepPush(push: Push): void {
  if (change(push, (pushes) => [...pushes.filter(({ key }) => key !== push.key), push])) return
  forgetPush(push)
  throw new Error(NO_ROOM)
}

export function updatePush(
  push: Push,
  changes: Partial<Omit<SnippePush, 'gateway'> & Omit<KenyanPush, 'gateway'>>,
): void {
  change(push, (pushes) => pushes.map((kept) => (kept.key === push.key ? { ...kept, ...changes } : kept)))
}

export function forgetPush(push: Push): void {
  change(push, (pushes) => pushes.filter(({ key }) => key !== push.key))
}

/** Of the split at the counter, unless given. */
export function findDuePart(split: SplitPayment = useSplitPaymentStore.getState()): PartOfSplit | null {
  const { isActive, checkoutSessionId: splitId, results } = split
  return isActive && splitId ? { splitId, index: results.length } : null
}

/** The gateway has said no. It is asked now and then whether that was its last word. */
export const noteRefusal = (push: Push): void => updatePush(push, { refusedAt: Date.now() })

/** The next one of its split; of no split, while none is at the counter. */
export const isPartDue = ({ part }: { part: PartOfSplit | null }): boolean =>
  part ? findSplit(part.splitId)?.results.length === part.index : findDuePart() === null

export const isPushOf = (push: Push, saleId: string | null): boolean =>
  saleId !== null && push.saleId === saleId

/**
 * Whether the split of its sale may count its money as the part that is due. A customer who was asked for one part may
 * pay when another was taken in cash, or when the split was begun anew: the money is as good.
 */
export const paysDuePart = ({ part, sale }: Push, split: SplitPayment): boolean =>
  part !== null && hasPartLeft(split) && toCents(sale.amount) <= toCents(amountDueOf(split))

const goodsOf = (lines: readonly CartLine[]): string =>
  lines
    .map(({ variation_id, quantity }) => `${variation_id}:${quantity}`)
    .sort()
    .join()

/**
 * The earlier pushes for what is to be paid now. A restart empties the cart: rung up again, it is known by its phone. The
 * next part of a split may be another guest's, who is asked at another one.
 */
export function listPushesFor(sale: PushSale, saleId: string | null): Push[] {
  const split = useSplitPaymentStore.getState()
  const isOfSplit = (push: Push) => push.part?.splitId === split.checkoutSessionId || isPushOf(push, saleId)
  const isRungUpAgain = ({ sale: earlier }: Push) =>
    earlier.phone === sale.phone &&
    goodsOf(earlier.cartItems) === goodsOf(sale.cartItems) &&
    findTicketIdOf(earlier.cartItems) === findTicketIdOf(sale.cartItems)
  return listPushes().filter(
    (push) =>
      !push.isSurplus &&
      toCents(push.sale.amount) === toCents(sale.amount) &&
      (push.part
        ? isOfSplit(push) && paysDuePart(push, split) && (isPartDue(push) || push.sale.phone === sale.phone)
        : isPartDue(push) && (isPushOf(push, saleId) || isRungUpAgain(push))),
  )
}

/** It has paid a part of a split in progress. */
export const isCommitted = ({ reference }: KnownPush): boolean =>
  listSplits().some(({ results }) =>
    results.some(({ clientTxnId }) => clientTxnId === clientTxnIdOf(reference)),
  )

/** This sale, or this split, is paid. What another push may still bring for it is too much, and no second sale. */
export function markPushesSurplus(saleId: string | null, splitId?: string | null, paidBy?: string): void {
  const isSpent = (push: Push) => hasReference(push) && isCommitted(push)
  for (const push of listPushes().filter(({ key }) => key !== paidBy)) {
    if (!isPushOf(push, saleId) && !(splitId && push.part?.splitId === splitId)) continue
    if (isSpent(push)) forgetPush(push)
    else updatePush(push, { isSurplus: true })
  }
}
