import { router } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'

import { PaymentFlowController, paymentTrace } from './payment-flow'

interface PaymentSheet {
  /** Names the sheet among the open ones. */
  name: string
  onClose?: () => void
  /** The trace event at its opening, with its data. `closed` is the one at its end. */
  opened: [event: string, data?: unknown]
  closed: string
}

function closeSheet(onClose?: () => void) {
  try {
    onClose?.()
  } finally {
    if (router.canGoBack()) router.back()
  }
}

/** Lets a payment sheet be closed with the whole flow, and traces it. */
export function usePaymentSheet({ name, onClose, opened, closed }: PaymentSheet): void {
  const close = useEffectEvent(() => closeSheet(onClose))
  const open = useEffectEvent(() => {
    PaymentFlowController.register(name, () => close())
    paymentTrace(...opened)
  })
  const leave = useEffectEvent(() => {
    PaymentFlowController.unregister(name)
    paymentTrace(closed)
  })
  useEffect(() => {
    open()
    return () => leave()
  }, [])
}
