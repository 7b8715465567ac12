import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import type { PaymentAttributionOverride } from '@/services/domain/payments/attribution'
import type { SaleOrigin } from '@/services/domain/payments/make-sale'
import { clientTxnIdOf } from '@/services/domain/payments/payment-record'
import type { SnippeMobileRequest } from '@/services/domain/payments/snippe/snippe-service'
import { NO_ROOM } from '@/services/platform/database/damage'
import { getCachedUserId } from '@/services/platform/database/engine'
import { kvStorage } from '@/services/platform/kv-storage'
import { formatMoney } from '@/store/format-currency'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'
import { maskPhone } from '@/utils/mask-phone'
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

export const describePush = ({ sale }: Push): string =>
  `${formatMoney(sale.amount)} by ${sale.paymentType} (${maskPhone(sale.phone)})`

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

export function findDuePart(): PartOfSplit | null {
  const { isActive, checkoutSessionId: splitId, results } = useSplitPaymentStore.getState()
  return isActive && splitId ? { splitId, index: results.length } : null
}

export function isPartDue({ part }: { part: PartOfSplit | null }): boolean {
  const due = findDuePart()
  return part?.splitId === due?.splitId && part?.index === due?.index
}

export const isPushOf = (push: Push, saleId: string | null): boolean =>
  saleId !== null && push.saleId === saleId

/**
 * Whether the split in progress, which is for this sale, may count its money as the part that is due. A customer who was
 * asked for one part may pay when another was taken in cash, or when the split was begun anew: the money is as good.
 */
export function paysDuePart(push: Push, saleId: string | null): boolean {
  const { checkoutSessionId, hasNextPart, currentAmount } = useSplitPaymentStore.getState()
  const isOfSplit = push.part?.splitId === checkoutSessionId || isPushOf(push, saleId)
  return (
    push.part !== null && isOfSplit && hasNextPart() && toCents(push.sale.amount) <= toCents(currentAmount())
  )
}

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
  const isRungUpAgain = ({ sale: earlier }: Push) =>
    earlier.phone === sale.phone &&
    goodsOf(earlier.cartItems) === goodsOf(sale.cartItems) &&
    findTicketIdOf(earlier.cartItems) === findTicketIdOf(sale.cartItems)
  return listPushes().filter(
    (push) =>
      !push.isSurplus &&
      toCents(push.sale.amount) === toCents(sale.amount) &&
      (push.part
        ? paysDuePart(push, saleId) && (isPartDue(push) || push.sale.phone === sale.phone)
        : isPartDue(push) && (isPushOf(push, saleId) || isRungUpAgain(push))),
  )
}

/** This sale, or this split, is paid. What another push may still bring for it is too much, and no second sale. */
export function markPushesSurplus(saleId: string | null, splitId?: string | null, paidBy?: string): void {
  const { results } = useSplitPaymentStore.getState()
  const isSpent = ({ reference }: Push) =>
    reference && results.some(({ clientTxnId }) => clientTxnId === clientTxnIdOf(reference))
  for (const push of listPushes().filter(({ key }) => key !== paidBy)) {
    if (!isPushOf(push, saleId) && !(splitId && push.part?.splitId === splitId)) continue
    if (isSpent(push)) forgetPush(push)
    else updatePush(push, { isSurplus: true })
  }
}
