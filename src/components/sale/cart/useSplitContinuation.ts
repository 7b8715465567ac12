import { useEffect, useEffectEvent } from 'react'

import { useStartupTransition } from '@/hooks/useStartupTransition'
import { appEvents } from '@/services/platform/events'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useCanChargeCart, useIsClockGateLocked } from '@/store/useTeamStore'
import type { PaymentContext } from '@/types/cart'

import { useReportOnce } from '../useReportOnce'

/** What is to be collected next for the sale that is being paid in parts. */
export function nextPartOfSplit(): PaymentContext {
  const { ctx, currentAmount } = useSplitPaymentStore.getState()
  return {
    amount: currentAmount(),
    cartItems: ctx?.cartItems ?? [],
    source: ctx?.source || 'library',
    customerId: ctx?.customerId,
    discount: ctx?.discount ?? 0,
    discountId: ctx?.discountId,
  }
}

/** Asks for the next part of a split payment when it is due: after a part was paid, and after a restart. */
export function useSplitContinuation(collect: (payment: PaymentContext) => void): void {
  const isCovered = useStartupTransition().loadingScreenActive
  const isLocked = useIsClockGateLocked()
  const mayCharge = useCanChargeCart()
  const isReady = !isCovered && !isLocked && mayCharge
  const isRestored = useSplitPaymentStore((split) => split.isRestored)
  const collectNext = useEffectEvent(() => collect(nextPartOfSplit()))

  useEffect(() => appEvents.on('OPEN_PAYMENT_METHODS_FOR_SPLIT', () => collectNext()), [])

  useEffect(() => {
    if (isReady && isRestored && useSplitPaymentStore.getState().takeRestored()) collectNext()
  }, [isReady, isRestored])

  // With a big catalog the sale screen may come back only after the event was raised.
  useReportOnce(isReady, () => {
    const { results, hasNextPart } = useSplitPaymentStore.getState()
    if (results.length > 0 && hasNextPart()) collectNext()
  })
}
