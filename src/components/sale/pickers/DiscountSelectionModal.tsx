import { DiscountPicker, type DiscountChoiceProps } from './DiscountPicker'

interface CartDiscountProps extends DiscountChoiceProps {
  visible: boolean
  /** The preset that the cart has. */
  selectedDiscountId?: string | null
  subtotal: number
}

/** The discount of the whole cart. */
export function DiscountSelectionModal({
  visible,
  selectedDiscountId,
  subtotal,
  ...choice
}: CartDiscountProps) {
  if (!visible) return null
  return <DiscountPicker {...choice} scope="cart" appliedDiscountId={selectedDiscountId} most={subtotal} />
}
