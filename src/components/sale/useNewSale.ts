import { useEffect, useEffectEvent } from 'react'

import { appEvents } from '@/services/platform/events'

/** The sale screen stays mounted beneath the payment. With this, each part of it starts afresh for the next sale. */
export function useNewSale(startAfresh: () => void): void {
  const start = useEffectEvent(startAfresh)
  useEffect(() => appEvents.on('PAYMENT_HANDED_OVER', () => start()), [])
}
