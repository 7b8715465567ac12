import type { PhoneSale } from '@/services/app/checkout/phone-requests/stored-requests'
import type { WaitingSheet } from '@/services/app/checkout/phone-requests/paid-request'
import { findPhoneObjection, payBySnippePhone } from '@/services/app/checkout/phone-requests/snippe-phone'
import { normalizeTzPhone } from '@/services/domain/payments/snippe/snippe-service'
import { showAlert } from '@/services/platform/device/alert'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'

import { useWaitingSheet } from '../useWaitingSheet'

/** Asks the customer's phone for the payment. False if it was not handed over: the cashier has been told why. */
export function useSnippePhone(onPaid: WaitingSheet['handOver']) {
  const { ask, askedAt } = useWaitingSheet(onPaid)
  const isOnline = isReachableState(useNetwork())

  async function askPhone(entered: PhoneSale, asksAgain = false): Promise<boolean> {
    const sale = { ...entered, phone: normalizeTzPhone(entered.phone) }
    return ask(
      sale,
      async (till, sheet) => {
        const objection = await findPhoneObjection(entered.phone, isOnline)
        // By now another sale may be charged.
        if (!sheet.isShown()) return
        if (objection) showAlert(...objection)
        else await payBySnippePhone(sale, till, sheet)
      },
      asksAgain,
    )
  }
  return { askPhone, askedAt }
}
