import { useEffect, useEffectEvent } from 'react'

import { appEvents } from '@/services/platform/events'

/** The sale screen stays beneath the payment: each part of it is to stand as new when the next sale begins. */
export function useNewSale(startAfresh: () => void): void {
  const start = useEffectEvent(startAfresh)
  useEffect(() => appEvents.on('PAYMENT_HANDED_OVER', () => start()), [])
}
