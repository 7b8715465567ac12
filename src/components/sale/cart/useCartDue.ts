import { usePOSCart } from '@/hooks/usePOSCart'
import { findSaleId } from '@/services/app/checkout/pushes/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { paidAmountOf, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

/** Of what the cart holds, a part may have been paid before its payment sheet was closed. */
export function useCartDue(): { paid: number; due: number } {
  const items = usePOSCart((cart) => cart.items)
  const total = usePOSCart((cart) => cart.total)
  const paid = useSplitPaymentStore(() => {
    const split = findSplitOfSale(findSaleId(items))
    return split ? paidAmountOf(split) : 0
  })
  return { paid, due: Math.max(total - paid, 0) }
}
