import type { PushSale } from '@/services/app/checkout/pushes/kept-pushes'
import type { WaitingSheet } from '@/services/app/checkout/pushes/paid-push'
import { findPushObjection, payBySnippePush } from '@/services/app/checkout/pushes/snippe-push'
import { normalizeTzPhone } from '@/services/domain/payments/snippe/snippe-service'
import { showAlert } from '@/services/platform/device/alert'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { messageOf } from '@/utils/errors'

import { useWaitingSheet } from '../useWaitingSheet'

/** Pushes to the number as it was typed. Answers whether it was handed over; if not, the cashier has been told why. */
export function useSnippePush(onPaid: WaitingSheet['handOver']) {
  const { till, isShown } = useWaitingSheet()
  const isOnline = isReachableState(useNetwork())

  return async (sale: PushSale): Promise<boolean> => {
    let isHandedOver = false
    const sheet: WaitingSheet = {
      isShown,
      handOver(payment, params) {
        isHandedOver = true
        onPaid(payment, params)
      },
    }
    try {
      const objection = await findPushObjection(sale.phone, isOnline)
      if (objection) showAlert(...objection)
      else await payBySnippePush({ ...sale, phone: normalizeTzPhone(sale.phone) }, till, sheet)
    } catch (error) {
      showAlert('Payment Error', messageOf(error, 'Failed to record payment. Please try again.'))
    }
    return isHandedOver
  }
}
