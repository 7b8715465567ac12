import { use, useEffect, useRef } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'
import type { PushSale } from '@/services/app/checkout/snippe-push/kept-pushes'
import type { WaitingSheet } from '@/services/app/checkout/snippe-push/paid-push'
import { payByPush } from '@/services/app/checkout/snippe-push/pay-by-push'
import { findPushObjection } from '@/services/app/checkout/snippe-push/push-request'
import { normalizeTzPhone } from '@/services/domain/payments/snippe/snippe-service'
import { showAlert } from '@/services/platform/device/alert'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { messageOf } from '@/utils/errors'

/** Pushes to the number as it was typed. Answers whether it was handed over; if not, the cashier has been told why. */
export function useSnippePush(onPaid: WaitingSheet['handOver']) {
  const cart = use(POSCartContext)!
  const isOnline = isReachableState(useNetwork())
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  return async (sale: PushSale): Promise<boolean> => {
    let isHandedOver = false
    const sheet: WaitingSheet = {
      isShown: () => isShown.current,
      handOver(payment, params) {
        isHandedOver = true
        onPaid(payment, params)
      },
    }
    try {
      const objection = await findPushObjection(sale.phone, isOnline)
      if (objection) showAlert(...objection)
      else
        await payByPush({ ...sale, phone: normalizeTzPhone(sale.phone) }, { cart, alert: showAlert }, sheet)
    } catch (error) {
      showAlert('Payment Error', messageOf(error, 'Failed to record payment. Please try again.'))
    }
    return isHandedOver
  }
}
