import { useEffect } from 'react'

import { usePreloadedDiscounts } from '@/hooks/queries/usePreloadedCatalog'

import { DiscountPicker, type DiscountChoiceProps } from './DiscountPicker'

interface CartDiscountProps extends DiscountChoiceProps {
  /** The preset that the cart has. */
  selectedDiscountId?: string | null
  subtotal: number
}

/** The discount of the whole cart. */
export function DiscountSelectionModal({ visible, ...picker }: CartDiscountProps & { visible: boolean }) {
  return visible ? <CartDiscountPicker {...picker} /> : null
}

function CartDiscountPicker({ selectedDiscountId, subtotal, ...choice }: CartDiscountProps) {
  const { data, isUsingPreloadedData, isLoading } = usePreloadedDiscounts()
  const total = data.length
  const active = data.filter(({ is_active }) => is_active).length
  useEffect(() => {
    console.log('[DiscountSelectionModal] Data status:', { total, active, isUsingPreloadedData, isLoading })
  }, [total, active, isUsingPreloadedData, isLoading])

  return <DiscountPicker {...choice} scope="cart" appliedDiscountId={selectedDiscountId} most={subtotal} />
}
