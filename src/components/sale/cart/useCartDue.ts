import { usePOSCart } from '@/hooks/usePOSCart'
import { findSaleId } from '@/services/app/checkout/phone-requests/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { paidAmountOf, useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { toCents } from '@/utils/money'

interface CartDue {
  paid: number
  /** What was taken off the cart since a part was paid. The split goes on as it was begun, and collects this too. */
  takenOff: number
  due: number
}

/** What is still to be paid of the cart: a part may have been paid already. */
export function useCartDue(): CartDue {
  const items = usePOSCart((cart) => cart.items)
  const total = usePOSCart((cart) => cart.total)
  const split = useSplitPaymentStore(() => findSplitOfSale(findSaleId(items)))
  const paid = split ? paidAmountOf(split) : 0
  const begunWith = split && paid > 0 ? split.totalAmount : 0
  const takenOff = Math.max(toCents(begunWith) - toCents(total), 0) / 100
  return { paid, takenOff, due: Math.max(total + takenOff - paid, 0) }
}
