import type { PushSale } from '@/services/app/checkout/pushes/kept-pushes'
import type { WaitingSheet } from '@/services/app/checkout/pushes/paid-push'
import { findPushObjection, payBySnippePush } from '@/services/app/checkout/pushes/snippe-push'
import { normalizeTzPhone } from '@/services/domain/payments/snippe/snippe-service'
import { showAlert } from '@/services/platform/device/alert'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'

import { useWaitingSheet } from '../useWaitingSheet'

/** Pushes to the number as it was typed. Answers whether it was handed over; if not, the cashier has been told why. */
export function useSnippePush(onPaid: WaitingSheet['handOver']) {
  const { ask, askedAt } = useWaitingSheet(onPaid)
  const isOnline = isReachableState(useNetwork())

  async function push(given: PushSale, asksAgain = false): Promise<boolean> {
    const sale = { ...given, phone: normalizeTzPhone(given.phone) }
    return ask(
      sale,
      async (till, sheet) => {
        const objection = await findPushObjection(given.phone, isOnline)
        // By now another sale may be charged.
        if (!sheet.isShown()) return
        if (objection) showAlert(...objection)
        else await payBySnippePush(sale, till, sheet)
      },
      asksAgain,
    )
  }
  return { push, askedAt }
}
