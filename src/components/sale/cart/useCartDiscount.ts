import { useEffect, useState } from 'react'

import { usePOSCart } from '@/hooks/usePOSCart'
import { subtotalOf } from '@/services/domain/cart/cart-totals'
import { calculateDiscountAmount } from '@/services/domain/discount-service/rules'
import { appEvents } from '@/services/platform/events'
import type { Discount } from '@/types/catalog'

/** The discount on the whole sale. The cart knows its amount only; what was chosen from the list is kept here. */
export function useCartDiscount() {
  const [chosen, setChosen] = useState<Discount | null>(null)
  const subtotal = usePOSCart((cart) => subtotalOf(cart.items))
  const discountAmount = usePOSCart((cart) => cart.discountAmount)
  const applyDiscount = usePOSCart((cart) => cart.applyDiscount)

  useEffect(() => appEvents.on('CART_CLEARED', () => setChosen(null)), [])

  const apply = (discount: Discount | null, amount: number) => {
    setChosen(discount)
    applyDiscount(Math.min(Math.max(0, amount), subtotal))
  }
  return {
    discountId: chosen?.id,
    label: chosen?.name ?? (discountAmount > 0 ? 'Manual discount' : 'Add discount'),
    picker: {
      subtotal,
      selectedDiscountId: chosen?.id,
      currentManualDiscount: chosen ? 0 : discountAmount,
      onSelectDiscount: (discount: Discount) => apply(discount, calculateDiscountAmount(subtotal, discount)),
      onApplyManualDiscount: (amount: number) => apply(null, amount),
      onRemoveDiscount: () => apply(null, 0),
    },
  }
}
