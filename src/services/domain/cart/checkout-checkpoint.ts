import { giveUpSplit } from '@/services/domain/payments/unfinished-split'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import type { PaymentContext, SplitPartResult } from '@/types/cart'

import { findTicketIdOf } from './ticket-payment'

export const CHECKOUT_RECOVERY_MAX_AGE_MS = 2 * 60 * 60 * 1000
/** For as long as a phone may still pay the first part. */
export const UNPAID_MAX_AGE_MS = 24 * 60 * 60 * 1000

export interface CheckoutCheckpoint {
  checkoutSessionId: string
  userId: string
  locationId: string
  totalAmount: number
  parts: number[]
  currentIndex: number
  results: SplitPartResult[]
  ctx: PaymentContext
  /** Another customer is served meanwhile. */
  isWaiting?: boolean
  version: 1
  /** Epoch milliseconds. */
  updatedAt: number
}

/** Paid towards an open ticket. It waits with the ticket, over restarts and sign-outs, until that is paid or closed. */
export const isDeposit = ({ results, ctx }: { results: unknown[]; ctx: PaymentContext | null }): boolean =>
  results.length > 0 && findTicketIdOf(ctx?.cartItems) !== null

const keyOf = (userId: string, locationId: string) =>
  scopedStorageKey('checkout-recovery', userId, locationId)
// Not a scoped key: a sign-out removes those.
const depositsKeyOf = (userId: string, locationId: string) => `deposits:${userId}:${locationId}`

/** Earlier versions of the app stored a single split. */
function readList(userId: string, locationId: string): CheckoutCheckpoint[] {
  const key = keyOf(userId, locationId)
  const single = kvStorage.getRecord<CheckoutCheckpoint>(key)
  const others = single ? [single] : kvStorage.getList<CheckoutCheckpoint | null>(key)
  const deposits = kvStorage.getList<CheckoutCheckpoint | null>(depositsKeyOf(userId, locationId))
  return [...deposits, ...others].filter(
    (one) => one?.version === 1 && one.userId === userId && one.locationId === locationId,
  ) as CheckoutCheckpoint[]
}

function storeList(userId: string, locationId: string, checkpoints: CheckoutCheckpoint[]): void {
  const store = (key: string, list: CheckoutCheckpoint[]) =>
    list.length > 0 ? kvStorage.setJSON(key, list) : kvStorage.remove(key)
  store(depositsKeyOf(userId, locationId), checkpoints.filter(isDeposit))
  store(
    keyOf(userId, locationId),
    checkpoints.filter((checkpoint) => !isDeposit(checkpoint)),
  )
}

export const createCheckoutSessionId = (): string =>
  `${Date.now()}-${Math.random().toString(36).slice(2, 12)}`

type CheckpointIdentity = Pick<CheckoutCheckpoint, 'checkoutSessionId' | 'userId' | 'locationId'>

const listOthers = ({ checkoutSessionId, userId, locationId }: CheckpointIdentity) =>
  readList(userId, locationId).filter((other) => other.checkoutSessionId !== checkoutSessionId)

export function saveCheckoutCheckpoint(checkpoint: Omit<CheckoutCheckpoint, 'version' | 'updatedAt'>): void {
  const { userId, locationId } = checkpoint
  const saved = { ...checkpoint, version: 1 as const, updatedAt: Date.now() }
  storeList(userId, locationId, [...listOthers(checkpoint), saved])
}

export const clearCheckoutCheckpoint = (checkpoint: CheckpointIdentity): void =>
  storeList(checkpoint.userId, checkpoint.locationId, listOthers(checkpoint))

/** Gives up splits that are too old, unless all parts are paid and only the record is missing. A deposit never is. */
export function loadCheckoutCheckpoints(userId: string, locationId: string): CheckoutCheckpoint[] {
  const current = readList(userId, locationId).flatMap((checkpoint) => {
    const { results, parts, updatedAt } = checkpoint
    const age = Date.now() - updatedAt
    if (results.length === parts.length || age <= CHECKOUT_RECOVERY_MAX_AGE_MS) return checkpoint
    const mayPhonePay = results.length === 0 && age <= UNPAID_MAX_AGE_MS
    if (isDeposit(checkpoint) || mayPhonePay) return { ...checkpoint, isWaiting: true }
    giveUpSplit(checkpoint)
    return []
  })
  storeList(userId, locationId, current)
  return current
}
