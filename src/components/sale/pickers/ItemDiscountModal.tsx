import { DiscountPicker, type DiscountChoiceProps } from './DiscountPicker'

interface ItemDiscountModalProps extends DiscountChoiceProps {
  visible: boolean
  /** The preset that the line has. */
  currentItemDiscount?: { id: string } | null
  /** Of one unit, without options. */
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
    <DiscountPicker
      {...choice}
      scope="item"
      appliedDiscountId={currentItemDiscount?.id}
      most={itemPrice * itemQuantity}
    />
  )
}
