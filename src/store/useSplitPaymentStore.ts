import { create } from 'zustand'

import {
  clearCheckoutCheckpoint,
  createCheckoutSessionId,
  loadCheckoutCheckpoint,
  saveCheckoutCheckpoint,
  tellUnrecorded,
} from '@/services/domain/cart/checkout-checkpoint'
import { equalParts, partsByAmount } from '@/services/domain/cart/split-parts'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { recordSplitPayment } from '@/services/domain/payments/record-sale'
import { resetAtSignOut } from '@/store/account-stores'
import type { PaymentContext, SplitPartResult } from '@/types/cart'
import { toCents } from '@/utils/money'
import { createSingleFlight } from '@/utils/single-flight'

import { useAuthStore } from './useAuthStore'

interface SplitPayment {
  /** At least two parts are to be paid, or have been and are not recorded yet. */
  isActive: boolean
  totalAmount: number
  /** What is planned, in paying order. */
  parts: number[]
  /** The part that is due; the last one stays after it is paid. */
  currentIndex: number
  /** Of the parts paid so far. */
  results: SplitPartResult[]
  ctx: PaymentContext | null
  checkoutSessionId: string | null
  /** Whose split it is and where: with both known it has a checkpoint that survives a restart. */
  recoveryUserId: string | null
  recoveryLocationId: string | null
  /** It came back after a restart, and nobody has opened the payment picker for it yet. */
  isRestored: boolean
}

type RecordedSplit = RecordedPayment | null
type OnKept = (payment: RecordedPayment) => void

interface SplitPaymentActions {
  startEqual: (total: number, count: number | undefined, context: PaymentContext) => void
  startByAmount: (total: number, firstAmount: number, context: PaymentContext) => void
  /** What is due now. */
  currentAmount: () => number
  isLastPart: () => boolean
  hasNextPart: () => boolean
  /** What the customer has paid so far. */
  paidAmount: () => number
  /** A payment that is handed in again, by a screen that was reloaded, counts once: its `clientTxnId` tells. */
  commitCurrentPart: (result: Omit<SplitPartResult, 'amount'> & { amount?: number }) => void
  /**
   * Records the whole sale once all parts are paid, and ends the split as soon as this device has kept it. Null when
   * that failed: the split stays, to be tried again.
   */
  finalizeAll: (onKept?: OnKept) => Promise<RecordedSplit>
  /** True when a split of this user and location goes on after a restart. */
  hydrateRecovery: (userId: string, locationId: string) => boolean
  /** True once after a restore, for the one who then opens the payment picker. */
  takeRestored: () => boolean
  /** Ends a split of which nothing is paid, so that it does not meddle with the next sale. */
  endUnpaid: () => void
  reset: () => void
}

const initialState: SplitPayment = {
  isActive: false,
  totalAmount: 0,
  parts: [],
  currentIndex: 0,
  results: [],
  ctx: null,
  checkoutSessionId: null,
  recoveryUserId: null,
  recoveryLocationId: null,
  isRestored: false,
}

async function record(
  { ctx, parts, results, ...split }: SplitPayment,
  onKept: OnKept,
): Promise<RecordedSplit> {
  if (!ctx || parts.length === 0 || results.length !== parts.length) return null
  try {
    return await recordSplitPayment({
      amount: split.totalAmount,
      parts: results.map(({ paymentType, paymentMethod, selectedNetwork, note }, index) => ({
        amount: parts[index] ?? 0,
        paymentType,
        paymentMethod,
        selectedNetwork,
        note,
      })),
      cartItems: ctx.cartItems,
      customerId: ctx.customerId,
      discountAmount: ctx.discount,
      discountId: ctx.discountId,
      // The same at every attempt, so that the sale is stored once
      reference: split.checkoutSessionId ? `SPLIT-${split.checkoutSessionId}` : undefined,
      isMoneyTaken: true,
      onKept,
    })
  } catch (error) {
    console.error('A split payment could not be recorded:', error)
    return null
  }
}

/** A sale that is being paid in several parts. */
export const useSplitPaymentStore = create<SplitPayment & SplitPaymentActions>()((set, get) => {
  const recording = createSingleFlight<RecordedSplit>()

  function saveCheckpoint(): void {
    const { isActive, totalAmount, parts, currentIndex, results, ctx, ...split } = get()
    const { checkoutSessionId, recoveryUserId: userId, recoveryLocationId: locationId } = split
    if (!isActive || !ctx || !checkoutSessionId || !userId || !locationId) return
    const progress = { totalAmount, parts, currentIndex, results, ctx }
    saveCheckoutCheckpoint({ checkoutSessionId, userId, locationId, ...progress })
  }

  function start(total: number, parts: number[], context: PaymentContext): void {
    tellUnrecorded(get().results)
    set({
      ...initialState,
      isActive: parts.length > 1,
      totalAmount: toCents(total) / 100,
      parts,
      ctx: { ...context, cartItems: context.cartItems ?? [] },
      checkoutSessionId: createCheckoutSessionId(),
      recoveryUserId: useAuthStore.getState().user?.id ?? null,
      recoveryLocationId: getCurrentLocationId(),
    })
    saveCheckpoint()
  }

  return {
    ...initialState,

    startEqual: (total, count, context) => start(total, equalParts(total, count), context),
    startByAmount: (total, firstAmount, context) => start(total, partsByAmount(total, firstAmount), context),

    currentAmount() {
      const { isActive, parts, currentIndex, totalAmount } = get()
      return isActive ? (parts[Math.min(currentIndex, parts.length - 1)] ?? 0) : totalAmount
    },
    isLastPart: () => !get().isActive || get().currentIndex >= get().parts.length - 1,
    hasNextPart: () => get().isActive && get().results.length < get().parts.length,
    paidAmount: () => toCents(get().results.reduce((sum, { amount }) => sum + amount, 0)) / 100,

    commitCurrentPart({ amount, ...paid }) {
      const { results, parts, currentIndex } = get()
      const isKnown = paid.clientTxnId && results.some(({ clientTxnId }) => clientTxnId === paid.clientTxnId)
      if (isKnown || parts.length === 0) return
      const committed = [...results]
      committed[currentIndex] = { ...paid, amount: amount ?? parts[currentIndex] ?? 0 }
      set({ results: committed, currentIndex: Math.min(currentIndex + 1, parts.length - 1) })
      saveCheckpoint()
    },

    finalizeAll(onKept) {
      const split = get()
      const { checkoutSessionId } = split
      const end = (payment: RecordedPayment) => {
        // Not only when the backend has answered: the next sale would be taken for a part of this one.
        if (get().checkoutSessionId === checkoutSessionId) get().reset()
        onKept?.(payment)
      }
      return recording.run(() => record(split, end), checkoutSessionId ?? '')
    },

    hydrateRecovery(userId, locationId) {
      const checkpoint = loadCheckoutCheckpoint(userId, locationId)
      if (!checkpoint) return false
      const { totalAmount, parts, currentIndex, results, ctx, checkoutSessionId } = checkpoint
      const progress = { totalAmount, parts, currentIndex, results, ctx, checkoutSessionId }
      const scope = { recoveryUserId: userId, recoveryLocationId: locationId }
      set({ ...progress, ...scope, isActive: true, isRestored: true })
      return true
    },

    takeRestored() {
      const { isRestored } = get()
      if (isRestored) set({ isRestored: false })
      return isRestored
    },

    endUnpaid() {
      if (get().results.length === 0) get().reset()
    },

    reset() {
      clearCheckoutCheckpoint(get().recoveryUserId, get().recoveryLocationId)
      set(initialState)
    },
  }
})

resetAtSignOut(() => useSplitPaymentStore.getState().reset())
