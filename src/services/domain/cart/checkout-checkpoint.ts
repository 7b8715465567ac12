import { giveUpSplit } from '@/services/domain/payments/unfinished-split'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import type { PaymentContext, SplitPartResult } from '@/types/cart'

export const CHECKOUT_RECOVERY_MAX_AGE_MS = 2 * 60 * 60 * 1000

export interface CheckoutCheckpoint {
  checkoutSessionId: string
  userId: string
  locationId: string
  totalAmount: number
  parts: number[]
  currentIndex: number
  results: SplitPartResult[]
  ctx: PaymentContext
  version: 1
  /** Epoch milliseconds. */
  updatedAt: number
}

const keyOf = (userId: string, locationId: string) =>
  scopedStorageKey('checkout-recovery', userId, locationId)

export const createCheckoutSessionId = (): string =>
  `${Date.now()}-${Math.random().toString(36).slice(2, 12)}`

export function saveCheckoutCheckpoint(checkpoint: Omit<CheckoutCheckpoint, 'version' | 'updatedAt'>): void {
  const { userId, locationId } = checkpoint
  kvStorage.setJSON(keyOf(userId, locationId), { ...checkpoint, version: 1, updatedAt: Date.now() })
}

export function clearCheckoutCheckpoint(userId?: string | null, locationId?: string | null): void {
  if (userId && locationId) kvStorage.remove(keyOf(userId, locationId))
}

/** One that is too old is given up, unless all of it is paid and only the record is missing. */
export function loadCheckoutCheckpoint(userId: string, locationId: string): CheckoutCheckpoint | null {
  const stored = kvStorage.getRecord<CheckoutCheckpoint>(keyOf(userId, locationId))
  const isUnderstood = stored?.version === 1 && stored.userId === userId && stored.locationId === locationId
  if (isUnderstood) {
    const isPaid = stored.results.length === stored.parts.length
    if (isPaid || Date.now() - stored.updatedAt <= CHECKOUT_RECOVERY_MAX_AGE_MS) return stored
    giveUpSplit(stored)
  }
  clearCheckoutCheckpoint(userId, locationId)
  return null
}
