import type { CartDiscount } from '@/types/cart'

import { DiscountPicker, type DiscountChoiceProps } from './DiscountPicker'

interface ItemDiscountModalProps extends DiscountChoiceProps {
  visible: boolean
  /** The preset that the line has. */
  currentItemDiscount?: CartDiscount | null
  /** Of one unit, with its options. */
  itemPrice: number
  itemQuantity: number
}

/** The discount of one line. */
export function ItemDiscountModal({
  visible,
  currentItemDiscount,
  itemPrice,
  itemQuantity,
  ...choice
}: ItemDiscountModalProps) {
  if (!visible) return null
  return (
    <DiscountPicker {...choice} scope="item" applied={currentItemDiscount} most={itemPrice * itemQuantity} />
  )
}
