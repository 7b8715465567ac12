import { usePOSCart } from '@/hooks/usePOSCart'
import { subtotalOf } from '@/services/domain/cart/cart-totals'

import { DiscountSelectionModal } from '../pickers/DiscountSelectionModal'

/** Chooses the discount on the whole sale. Mounted only while it is open: it is drawn at every change of the cart. */
export function CartDiscountSheet({ onClose }: { onClose: () => void }) {
  const { items, discount, discountAmount, applyDiscount, applyPresetDiscount } = usePOSCart()
  return (
    <DiscountSelectionModal
      visible
      onClose={onClose}
      subtotal={subtotalOf(items)}
      selectedDiscount={discount}
      currentManualDiscount={discount?.id ? 0 : discountAmount}
      onSelectDiscount={applyPresetDiscount}
      onApplyManualDiscount={applyDiscount}
      onRemoveDiscount={() => applyDiscount(0)}
    />
  )
}
