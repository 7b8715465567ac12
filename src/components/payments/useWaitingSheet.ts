import { use, useEffect, useRef, useState } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'
import { noticeOf, type PhoneSale, STILL_DUE } from '@/services/app/checkout/phone-requests/stored-requests'
import type { Till, WaitingSheet } from '@/services/app/checkout/phone-requests/paid-request'
import { findSaleId, listOpenRequests } from '@/services/app/checkout/phone-requests/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { showToast } from '@/services/domain/app-functions'
import { nameSale } from '@/services/domain/cart/whose-payment'
import { showAlert } from '@/services/platform/device/alert'
import { messageOf } from '@/utils/errors'

type SendRequest = (till: Till, sheet: WaitingSheet) => Promise<void>

const MAY_STILL_PAY = '\n\nThe phone may still pay. This register goes on asking, and tells when it has.'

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

  /** Returns false when the phone has not paid, and the sheet may be used again. By then the cashier knows why. */
  async function ask(sale: PhoneSale, sendRequest: SendRequest, asksAgain: boolean): Promise<boolean> {
    const question = ++lastQuestion.current
    const isLast = () => question === lastQuestion.current
    let isAsked = false
    let isHandedOver = false
    const isLeftUnasked = () => !isAsked && !isMounted.current
    setAskedAt(null)
    try {
      await sendRequest(
        { cart, alert: showAlert },
        {
          asksAgain,
          isShown: () => isMounted.current,
          showAskedAt(time) {
            isAsked = true
            if (isLast()) setAskedAt(time)
          },
          handOver(payment, params) {
            isHandedOver = true
            handOver(payment, params)
          },
        },
      )
      // The sheet was closed before the phone was asked, and the cashier may not have noticed.
      if (isLeftUnasked()) showToast(`${await nameSale(sale.cartItems)}: the phone was not asked.`)
    } catch (error) {
      // The outcome of an earlier question does not matter while a newer one is open.
      if (!isLast()) return true
      setAskedAt(null)
      const reason = messageOf(error, 'Failed to record payment. Please try again.')
      const open = listOpenRequests(sale.cartItems)
      const mayStillPay = open.some((request) => request.sale.phone === sale.phone)
      // While another phone is asked, charging it again would take the money twice.
      const isDue = !isMounted.current && open.length === 0
      // Charging a split sale again would take its paid parts twice.
      const advice = findSplitOfSale(findSaleId(sale.cartItems)) ? 'This part is still due.' : STILL_DUE
      const next = mayStillPay ? MAY_STILL_PAY : isDue ? `\n\n${advice}` : ''
      const title = 'Payment Error'
      const message = reason + next
      // Whoever has left may be serving the next customer.
      if (isMounted.current) showAlert(title, message)
      else showAlert(...(await noticeOf({ sale }, title, (payment) => `${message}\n\nIt was ${payment}.`)))
    }
    return isHandedOver || !isLast()
  }
  return { ask, askedAt }
}
