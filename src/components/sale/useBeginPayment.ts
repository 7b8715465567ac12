import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { showAlert } from '@/services/platform/device/alert'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PaymentContext } from '@/types/cart'

import { continueSplit } from './cart/useSplitContinuation'

interface Payment {
  /** The split payment in progress, if there is one, was begun for this sale. */
  isSameSale: boolean
  /** Asks for the whole of this sale. */
  begin: () => unknown
  /** Asks for the next part of the split. */
  collect: (payment: PaymentContext) => void
}

/** The payment sheets charge a split in progress whatever they are given: it is continued or ended first. */
export function useBeginPayment() {
  const formatMoney = useCurrencyFormatter()
  return ({ isSameSale, begin, collect }: Payment) => {
    const split = useSplitPaymentStore.getState()
    if (!split.isActive) return begin()
    if (isSameSale) return continueSplit(collect)
    const paid = split.paidAmount()
    if (paid === 0) {
      split.reset()
      return begin()
    }
    showAlert(
      'Split payment in progress',
      `${formatMoney(paid)} has been taken for an earlier sale that is not finished. Continue with that sale, or drop it? When dropped, this money stands among the transactions as "Unfinished".`,
      [
        { text: 'Cancel', style: 'cancel' },
        {
          text: 'Drop',
          style: 'destructive',
          // The payment sheet would cover what is to be given back, and to whom.
          onPress: () => split.giveUp(begin),
        },
        { text: 'Continue', onPress: () => continueSplit(collect) },
      ],
    )
  }
}
