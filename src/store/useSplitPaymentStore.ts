import { create } from 'zustand'

import {
  clearCheckoutCheckpoint,
  createCheckoutSessionId,
  loadCheckoutCheckpoint,
  saveCheckoutCheckpoint,
} from '@/services/domain/cart/checkout-checkpoint'
import { saleIdOf } from '@/services/domain/cart/cart-line'
import { equalParts, partsByAmount, withPaidPart } from '@/services/domain/cart/split-parts'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { recordSplitPayment } from '@/services/domain/payments/record-sale'
import { giveUpSplit, splitReferenceOf } from '@/services/domain/payments/unfinished-split'
import { backendNow } from '@/services/platform/backend-clock'
import { getCachedUserId } from '@/services/platform/database/engine'
import { resetAtSignOut } from '@/store/account-stores'
import type { PaymentContext, SplitPartResult } from '@/types/cart'
import { toCents } from '@/utils/money'
import { createSingleFlight } from '@/utils/single-flight'

import { useAuthStore } from './useAuthStore'
import { useTeamStore } from './useTeamStore'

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
  /**
   * A payment that is handed in again, by a screen that was reloaded, counts once: its `clientTxnId` tells. An amount
   * that is less than was due leaves the rest to the last part, or to a further one.
   */
  commitCurrentPart: (result: Omit<SplitPartResult, 'amount'> & { amount?: number }) => void
  /**
   * Records the whole sale once all parts are paid, and ends the split as soon as this device has kept it. Null when
   * that failed: the split stays, to be tried again. `saleId` is its lines' own, unless given.
   */
  finalizeAll: (onKept?: OnKept, saleId?: string | null) => Promise<RecordedSplit>
  /** True when a split of this user and location goes on after a restart. */
  hydrateRecovery: (userId: string, locationId: string) => boolean
  /** True once after a restore, for the one who then opens the payment picker. */
  takeRestored: () => boolean
  /** Ends a split of which nothing is paid, so that it does not meddle with the next sale. */
  endUnpaid: () => void
  /** Ends it whatever is paid: that stays among the transactions. `next` waits until the cashier has read of it. */
  giveUp: (next?: () => void) => void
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

const sumOf = (amounts: number[]) => toCents(amounts.reduce((sum, amount) => sum + amount, 0)) / 100

async function record(
  { ctx, parts, results, ...split }: SplitPayment,
  onKept: OnKept,
  saleId = saleIdOf(ctx?.cartItems ?? []),
): Promise<RecordedSplit> {
  if (!ctx || parts.length === 0 || results.length !== parts.length) return null
  const amount = sumOf(parts)
  // What the last phone could not pay in whole units is let go.
  const letGo = (toCents(split.totalAmount) - toCents(amount)) / 100
  // A phone may pay the last part when somebody else works here, or nobody does.
  const teamMemberId = results.at(-1)?.teamMemberId
  try {
    return await recordSplitPayment({
      amount,
      parts: results.map(({ paymentType, paymentMethod, selectedNetwork, note }, index) => ({
        amount: parts[index] ?? 0,
        paymentType,
        paymentMethod,
        selectedNetwork,
        note,
      })),
      cartItems: ctx.cartItems,
      customerId: ctx.customerId,
      discountAmount: letGo > 0 ? (ctx.discount ?? 0) + letGo : ctx.discount,
      discountId: ctx.discountId,
      saleId,
      // The same at every attempt, so that the sale is stored once
      reference: split.checkoutSessionId ? splitReferenceOf(split.checkoutSessionId) : undefined,
      isMoneyTaken: true,
      attribution: teamMemberId ? { teamMemberId } : null,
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

  function giveUpPaidParts(onRead?: () => void): boolean {
    const { checkoutSessionId, recoveryUserId, recoveryLocationId: locationId, ...split } = get()
    const userId = recoveryUserId ?? getCachedUserId()
    const { totalAmount, ctx, results } = split
    if (!checkoutSessionId || !userId) return false
    return giveUpSplit({ checkoutSessionId, userId, locationId, totalAmount, ctx, results }, onRead)
  }

  function start(total: number, parts: number[], context: PaymentContext): void {
    giveUpPaidParts()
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
    paidAmount: () => sumOf(get().results.map(({ amount }) => amount)),

    commitCurrentPart({ amount, ...paid }) {
      const { results, parts, currentIndex } = get()
      const isKnown = paid.clientTxnId && results.some(({ clientTxnId }) => clientTxnId === paid.clientTxnId)
      if (isKnown || results.length === parts.length) return
      const committed = [...results]
      const taken = amount ?? parts[currentIndex] ?? 0
      const teamMemberId = paid.teamMemberId ?? useTeamStore.getState().currentTeamMember?.id
      committed[currentIndex] = { paidAt: backendNow().toISOString(), ...paid, teamMemberId, amount: taken }
      const planned = withPaidPart(parts, currentIndex, taken)
      set({
        results: committed,
        parts: planned,
        currentIndex: Math.min(currentIndex + 1, planned.length - 1),
      })
      saveCheckpoint()
    },

    finalizeAll(onKept, saleId) {
      const split = get()
      const { checkoutSessionId } = split
      const end = (payment: RecordedPayment) => {
        // First, so that it is known to be recorded whenever the split is gone.
        onKept?.(payment)
        // Not only when the backend has answered: the next sale would be taken for a part of this one.
        if (get().checkoutSessionId === checkoutSessionId) get().reset()
      }
      return recording.run(() => record(split, end, saleId), checkoutSessionId ?? '')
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

    giveUp(next) {
      const isToldFirst = giveUpPaidParts(next)
      get().reset()
      if (!isToldFirst) next?.()
    },

    reset() {
      clearCheckoutCheckpoint(get().recoveryUserId, get().recoveryLocationId)
      set(initialState)
    },
  }
})

resetAtSignOut(() => useSplitPaymentStore.getState().reset())
