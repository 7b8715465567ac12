import type { CartDiscount } from '@/types/cart'

import { DiscountPicker, type DiscountChoiceProps } from './DiscountPicker'

interface CartDiscountProps extends DiscountChoiceProps {
  visible: boolean
  /** The preset that the cart has. */
  selectedDiscount?: CartDiscount | null
  subtotal: number
}

/** The discount of the whole cart. */
export function DiscountSelectionModal({
  visible,
  selectedDiscount,
  subtotal,
  ...choice
}: CartDiscountProps) {
  if (!visible) return null
  return <DiscountPicker {...choice} scope="cart" applied={selectedDiscount} most={subtotal} />
}
