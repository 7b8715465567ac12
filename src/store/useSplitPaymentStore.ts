import { create } from 'zustand'

import {
  clearCheckoutCheckpoint,
  createCheckoutSessionId,
  isDeposit,
  loadCheckoutCheckpoints,
  saveCheckoutCheckpoint,
  UNPAID_MAX_AGE_MS,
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
import type { CartLine, PaymentContext, SplitPartResult } from '@/types/cart'
import { distinct } from '@/utils/distinct'
import { toCents } from '@/utils/money'
import { createSingleFlight } from '@/utils/single-flight'

import { useAuthStore } from './useAuthStore'
import { useTeamStore } from './useTeamStore'

/** A sale that is being paid in several parts. */
export interface SplitPayment {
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
  /** Whose split it is and where. With both, the split survives a restart. */
  recoveryUserId: string | null
  recoveryLocationId: string | null
}

/** The split at the counter, which the payment sheets charge, and those of other sales. */
interface SplitPayments extends SplitPayment {
  /** Each goes on when its sale is charged again, or its phone pays. */
  waiting: SplitPayment[]
  /** It came back after a restart, and nobody has opened the payment picker for it yet. */
  isRestored: boolean
}

type RecordedSplit = RecordedPayment | null
type OnSaved = (payment: RecordedPayment) => void

interface SplitPaymentActions {
  /** In place of an earlier split of the same sale. One of another sale waits. */
  startEqual: (total: number, count: number | undefined, context: PaymentContext) => void
  startByAmount: (total: number, firstAmount: number, context: PaymentContext) => void
  /** What is due now. */
  currentAmount: () => number
  isLastPart: () => boolean
  hasNextPart: () => boolean
  /** What the customer has paid so far. */
  paidAmount: () => number
  /** Lets the split at the counter wait, because another customer comes. */
  setAside: () => void
  /** Brings a waiting split back to the counter. */
  takeUp: (splitId: string | null) => void
  /** For a sale that became a ticket meanwhile. */
  changeLines: (cartItems: CartLine[], splitId: string | null) => void

  // Of the split at the counter, unless another one is named

  /**
   * Notes that the current part is paid. A screen that was reloaded may report the payment again: by its `clientTxnId`
   * it counts once. If less was paid than was due, the last part grows, or one is added.
   */
  commitCurrentPart: (
    result: Omit<SplitPartResult, 'amount'> & { amount?: number },
    splitId?: string | null,
  ) => void
  /**
   * Records the whole sale once all parts are paid, and ends the split as soon as this device has saved it. Null when
   * that failed: the split stays, to be tried again. Without a `saleId`, the one of the cart lines counts.
   */
  finalizeAll: (onSaved?: OnSaved, saleId?: string | null, splitId?: string | null) => Promise<RecordedSplit>
  /**
   * Ends the split. Parts that were paid stay among the transactions: `next` waits until the cashier has read that.
   * `why` tells what has become of the sale, unless it was dropped.
   */
  giveUp: (next?: () => void, splitId?: string | null, why?: string) => void

  /** True when a split of this user and location goes on after a restart. */
  hydrateRecovery: (userId: string, locationId: string) => boolean
  /** True once after a restore, for the one who then opens the payment picker. */
  takeRestored: () => boolean
  /** Forgets them all. */
  reset: () => void
}

const noSplit: SplitPayment = {
  isActive: false,
  totalAmount: 0,
  parts: [],
  currentIndex: 0,
  results: [],
  ctx: null,
  checkoutSessionId: null,
  recoveryUserId: null,
  recoveryLocationId: null,
}

const sumOf = (amounts: number[]) => toCents(amounts.reduce((sum, amount) => sum + amount, 0)) / 100

export const paidAmountOf = ({ results }: SplitPayment) => sumOf(results.map(({ amount }) => amount))
export const hasPartLeft = ({ isActive, results, parts }: SplitPayment) =>
  isActive && results.length < parts.length
export const amountDueOf = ({ isActive, parts, currentIndex, totalAmount }: SplitPayment) =>
  isActive ? (parts[Math.min(currentIndex, parts.length - 1)] ?? 0) : totalAmount

async function record(
  { ctx, parts, results, ...split }: SplitPayment,
  onSaved: OnSaved,
  saleId = saleIdOf(ctx?.cartItems ?? []),
): Promise<RecordedSplit> {
  if (!ctx || parts.length === 0 || results.length !== parts.length) return null
  const amount = sumOf(parts)
  const { recoveryUserId: userId, recoveryLocationId: locationId } = split
  // Phones pay whole units only. What the last one leaves over becomes a discount.
  const leftOver = (toCents(split.totalAmount) - toCents(amount)) / 100
  // Who took the last part. When a phone pays it, somebody else may work here by then.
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
      discountAmount: leftOver > 0 ? (ctx.discount ?? 0) + leftOver : ctx.discount,
      discountId: ctx.discountId,
      saleId,
      // The same at every attempt, so that the sale is stored once
      reference: split.checkoutSessionId ? splitReferenceOf(split.checkoutSessionId) : undefined,
      isMoneyTaken: true,
      // When the last phone pays, this register may be at another location.
      origin: userId && locationId ? { userId, locationId } : undefined,
      attribution: teamMemberId ? { teamMemberId } : null,
      onSaved,
    })
  } catch (error) {
    console.error('A split payment could not be recorded:', error)
    return null
  }
}

/** Its first part was not paid for so long that no phone will pay it any more. */
const isAbandoned = ({ results, checkoutSessionId }: SplitPayment) =>
  results.length === 0 && Date.now() - Number.parseInt(checkoutSessionId ?? '', 10) > UNPAID_MAX_AGE_MS

export const useSplitPaymentStore = create<SplitPayments & SplitPaymentActions>()((set, get) => {
  const recording = createSingleFlight<RecordedSplit>()

  function atCounter(): SplitPayment {
    const { isActive, totalAmount, parts, currentIndex, results, ctx, ...split } = get()
    const { checkoutSessionId, recoveryUserId, recoveryLocationId } = split
    const progress = { isActive, totalAmount, parts, currentIndex, results, ctx }
    return { ...progress, checkoutSessionId, recoveryUserId, recoveryLocationId }
  }
  const isAtCounter = (split: SplitPayment) => split.checkoutSessionId === get().checkoutSessionId
  const listOthers = (split: SplitPayment) =>
    get().waiting.filter(({ checkoutSessionId }) => checkoutSessionId !== split.checkoutSessionId)

  function saveCheckpoint(split: SplitPayment): void {
    const { isActive, totalAmount, parts, currentIndex, results, ctx, checkoutSessionId } = split
    const { recoveryUserId: userId, recoveryLocationId: locationId } = split
    if (!isActive || !ctx || !checkoutSessionId || !userId || !locationId) return
    const progress = { totalAmount, parts, currentIndex, results, ctx, isWaiting: !isAtCounter(split) }
    saveCheckoutCheckpoint({ checkoutSessionId, userId, locationId, ...progress })
  }

  function change(split: SplitPayment, changes: Partial<SplitPayment>): void {
    const changed = { ...split, ...changes }
    set(isAtCounter(split) ? changes : { waiting: [...listOthers(split), changed] })
    saveCheckpoint(changed)
  }

  function end(split: SplitPayment): void {
    const { checkoutSessionId, recoveryUserId: userId, recoveryLocationId: locationId } = split
    if (checkoutSessionId && userId && locationId)
      clearCheckoutCheckpoint({ checkoutSessionId, userId, locationId })
    if (isAtCounter(split)) set({ ...noSplit, isRestored: false })
    else set({ waiting: listOthers(split) })
  }

  function giveUpPaidParts(split: SplitPayment, onRead?: () => void, why?: string): boolean {
    const { checkoutSessionId, recoveryUserId, recoveryLocationId: locationId } = split
    const userId = recoveryUserId ?? getCachedUserId()
    const { totalAmount, ctx, results } = split
    if (!checkoutSessionId || !userId) return false
    return giveUpSplit({ checkoutSessionId, userId, locationId, totalAmount, ctx, results }, onRead, why)
  }

  function setAside(): void {
    listSplits().filter(isAbandoned).forEach(end)
    const split = atCounter()
    if (!split.checkoutSessionId) return
    set(({ waiting }) => ({
      ...noSplit,
      isRestored: false,
      waiting: split.isActive ? [...waiting, split] : waiting,
    }))
    saveCheckpoint(split)
  }

  function start(total: number, parts: number[], context: PaymentContext): void {
    const saleId = saleIdOf(context.cartItems ?? [])
    for (const split of listSplits()) {
      const isOfSale = saleIdOf(split.ctx?.cartItems ?? []) === saleId
      if (!isOfSale || !(saleId || isAtCounter(split))) continue
      giveUpPaidParts(split)
      end(split)
    }
    setAside()
    const split = {
      isActive: parts.length > 1,
      totalAmount: toCents(total) / 100,
      parts,
      currentIndex: 0,
      results: [],
      ctx: { ...context, cartItems: context.cartItems ?? [] },
      checkoutSessionId: createCheckoutSessionId(),
      recoveryUserId: useAuthStore.getState().user?.id ?? null,
      recoveryLocationId: getCurrentLocationId(),
    }
    set(split)
    saveCheckpoint(split)
  }

  return {
    ...noSplit,
    waiting: [],
    isRestored: false,

    startEqual: (total, count, context) => start(total, equalParts(total, count), context),
    startByAmount: (total, firstAmount, context) => start(total, partsByAmount(total, firstAmount), context),

    currentAmount: () => amountDueOf(get()),
    isLastPart: () => !get().isActive || get().currentIndex >= get().parts.length - 1,
    hasNextPart: () => hasPartLeft(get()),
    paidAmount: () => paidAmountOf(get()),

    setAside,
    takeUp(splitId) {
      const split = findSplit(splitId)
      if (!split || isAtCounter(split)) return
      setAside()
      set({ ...split, waiting: listOthers(split) })
      saveCheckpoint(split)
    },
    changeLines(cartItems, splitId) {
      const split = findSplit(splitId)
      if (split) change(split, { ctx: { ...split.ctx, cartItems } })
    },

    commitCurrentPart({ amount, ...paid }, splitId = get().checkoutSessionId) {
      const split = findSplit(splitId)
      if (!split) return
      const { results, parts, currentIndex } = split
      const isRepeat = paid.clientTxnId && results.some(({ clientTxnId }) => clientTxnId === paid.clientTxnId)
      if (isRepeat || results.length === parts.length) return
      const committed = [...results]
      const taken = amount ?? parts[currentIndex] ?? 0
      const teamMemberId = paid.teamMemberId ?? useTeamStore.getState().currentTeamMember?.id
      committed[currentIndex] = { paidAt: backendNow().toISOString(), ...paid, teamMemberId, amount: taken }
      const planned = withPaidPart(parts, currentIndex, taken)
      change(split, {
        results: committed,
        parts: planned,
        currentIndex: Math.min(currentIndex + 1, planned.length - 1),
      })
    },

    finalizeAll(onSaved, saleId, splitId = get().checkoutSessionId) {
      const split = findSplit(splitId)
      if (!split) return Promise.resolve(null)
      const endSaved = (payment: RecordedPayment) => {
        // Before the split is gone: whoever finds it gone must see that it was recorded.
        onSaved?.(payment)
        // Does not wait for the backend: the next sale would be taken for a part of this one.
        end(split)
      }
      return recording.run(() => record(split, endSaved, saleId), splitId ?? '')
    },

    giveUp(next, splitId = get().checkoutSessionId, why) {
      const split = findSplit(splitId)
      const isToldFirst = split && giveUpPaidParts(split, next, why)
      if (split) end(split)
      if (!isToldFirst) next?.()
    },

    hydrateRecovery(userId, locationId) {
      const checkpoints = loadCheckoutCheckpoints(userId, locationId).filter(
        ({ checkoutSessionId }) => !findSplit(checkoutSessionId),
      )
      for (const { totalAmount, parts, currentIndex, results, ctx, ...checkpoint } of checkpoints) {
        const { checkoutSessionId, isWaiting } = checkpoint
        const progress = { isActive: true, totalAmount, parts, currentIndex, results, ctx, checkoutSessionId }
        const split = { ...progress, recoveryUserId: userId, recoveryLocationId: locationId }
        if (isWaiting || get().isActive) set(({ waiting }) => ({ waiting: [...waiting, split] }))
        else set({ ...split, isRestored: true })
      }
      return checkpoints.length > 0
    },

    takeRestored() {
      const { isRestored } = get()
      if (isRestored) set({ isRestored: false })
      return isRestored
    },

    reset: () => listSplits().forEach(end),
  }
})

/** The one at the counter first. */
export const listSplits = (state: SplitPayments = useSplitPaymentStore.getState()): SplitPayment[] =>
  [state, ...state.waiting].filter(({ checkoutSessionId }) => checkoutSessionId !== null)

export const findSplit = (checkoutSessionId: string | null): SplitPayment | undefined =>
  listSplits().find((split) => split.checkoutSessionId === checkoutSessionId)

/** Partly paid at the counter, where their customers are waited for. Deposits wait with their tickets. */
export const listUnfinishedSales = (state?: SplitPayments): SplitPayment[] =>
  listSplits(state).filter((split) => split.results.length > 0 && !isDeposit(split))

/** All but deposits, which wait. Gives the ids of the users whose splits they were. */
export function giveUpSplits(): string[] {
  const { giveUp, setAside } = useSplitPaymentStore.getState()
  const splits = listSplits().filter((split) => !isDeposit(split))
  for (const { checkoutSessionId } of splits) giveUp(undefined, checkoutSessionId)
  setAside()
  return distinct(splits.flatMap(({ recoveryUserId }) => recoveryUserId ?? []))
}

// `reset` would also delete the deposits that are stored for their owner.
resetAtSignOut(() => useSplitPaymentStore.setState(useSplitPaymentStore.getInitialState()))
