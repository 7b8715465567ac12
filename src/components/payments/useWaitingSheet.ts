import { use, useEffect, useRef, useState } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'
import { describeOwing, type PushSale } from '@/services/app/checkout/pushes/kept-pushes'
import type { Till, WaitingSheet } from '@/services/app/checkout/pushes/paid-push'
import { showAlert } from '@/services/platform/device/alert'
import { messageOf } from '@/utils/errors'

type Push = (till: Till, sheet: WaitingSheet) => Promise<void>

/** Lets a sheet ask a phone for the money. The question outlives the sheet. */
export function useWaitingSheet(handOver: WaitingSheet['handOver']) {
  const cart = use(POSCartContext)!
  const isMounted = useRef(false)
  const lastQuestion = useRef(0)
  /** Epoch milliseconds. Null while no answer is awaited. */
  const [askedAt, setAskedAt] = useState<number | null>(null)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])

  /** Answers false when the phone has not paid, and the sheet may be used again. By then the cashier knows why. */
  async function ask(sale: PushSale, push: Push, asksAgain: boolean): Promise<boolean> {
    const question = ++lastQuestion.current
    const isLast = () => question === lastQuestion.current
    let isHandedOver = false
    setAskedAt(null)
    try {
      await push(
        { cart, alert: showAlert },
        {
          asksAgain,
          isShown: () => isMounted.current,
          showAskedAt: (time) => isLast() && setAskedAt(time),
          handOver(payment, params) {
            isHandedOver = true
            handOver(payment, params)
          },
        },
      )
    } catch (error) {
      // What becomes of an earlier question need not be told while the next one is awaited.
      if (!isLast()) return true
      setAskedAt(null)
      const reason = messageOf(error, 'Failed to record payment. Please try again.')
      // By now the next customer may be at the counter.
      showAlert('Payment Error', `${await describeOwing({ sale })}: ${reason}`)
    }
    return isHandedOver || !isLast()
  }
  return { ask, askedAt }
}
