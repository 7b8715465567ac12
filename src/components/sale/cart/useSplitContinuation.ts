import { router } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'

import { navigateToManualPaymentSuccess } from '@/components/payments/hand-over'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { appEvents } from '@/services/platform/events'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useCanChargeCart, useIsClockGateLocked } from '@/store/useTeamStore'
import type { PaymentContext } from '@/types/cart'

import { useReportOnce } from '../useReportOnce'

/** Asks for what is due next of the sale that is being paid in parts. */
export function continueSplit(collect: (payment: PaymentContext) => void): void {
  const { isActive, ctx, results, hasNextPart, currentAmount } = useSplitPaymentStore.getState()
  // A phone may have paid the rest since the cashier wanted to go on.
  if (!isActive) return
  const payment = {
    amount: currentAmount(),
    cartItems: ctx?.cartItems ?? [],
    source: ctx?.source || 'library',
    customerId: ctx?.customerId,
    discount: ctx?.discount ?? 0,
    discountId: ctx?.discountId,
  }
  const lastPaid = results.at(-1)
  if (!lastPaid || hasNextPart()) return collect(payment)
  // All parts are paid, and only the record is missing.
  const { paymentType, paymentMethod } = lastPaid
  navigateToManualPaymentSuccess({ router, ...payment, paymentType, paymentMethod })
}

/** Continues a split payment by itself: after a part was paid, and after a restart. */
export function useSplitContinuation(collect: (payment: PaymentContext) => void): void {
  const isCovered = useStartupTransition().loadingScreenActive
  const isLocked = useIsClockGateLocked()
  const mayCharge = useCanChargeCart()
  // After a restart, the cashier first reads what was taken before.
  const isAllRead = useStore(alertQueue, ({ alerts }) => alerts.length === 0)
  const isReady = !isCovered && !isLocked && mayCharge && isAllRead
  const isRestored = useSplitPaymentStore((split) => split.isRestored)
  const goOn = useEffectEvent(() => continueSplit(collect))

  useEffect(() => appEvents.on('OPEN_PAYMENT_METHODS_FOR_SPLIT', () => goOn()), [])

  useEffect(() => {
    if (isReady && isRestored && useSplitPaymentStore.getState().takeRestored()) goOn()
  }, [isReady, isRestored])

  // With a big catalog the sale screen may come back only after the event was raised.
  useReportOnce(isReady, () => {
    const { results, hasNextPart } = useSplitPaymentStore.getState()
    if (results.length > 0 && hasNextPart()) continueSplit(collect)
  })
}
