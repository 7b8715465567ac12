import { use } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'
import { toCents } from '@/services/domain/cart/split-parts'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { showAlert } from '@/services/platform/device/alert'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useCanChargeCart, useCurrentTeamMember } from '@/store/useTeamStore'
import type { CartLine, PaymentContext } from '@/types/cart'

import { useBeginPayment } from '../useBeginPayment'

/**
 * Whether the split payment in progress was begun for these goods. Lines that nothing has changed since are still
 * the same objects; equal ones may be another customer's.
 */
function isSplitOf(items: CartLine[], total: number): boolean {
  const { ctx, totalAmount } = useSplitPaymentStore.getState()
  return (
    toCents(total) === toCents(totalAmount) &&
    ctx?.cartItems?.length === items.length &&
    items.every((line, index) => line === ctx.cartItems?.[index])
  )
}

/** Turns the cart into a payment to collect, for those who may charge it. */
export function useCharge(collect: (payment: PaymentContext) => void) {
  const beginPayment = useBeginPayment()
  const cart = use(POSCartContext)!
  const mayCharge = useCanChargeCart()
  const allowOwnerCheckout = useCheckoutSettingsStore((settings) => settings.allowOwnerCheckout)
  const isOwnerRefused = isBusinessOwnerTeamMember(useCurrentTeamMember()) && !allowOwnerCheckout

  const collectCart = () => {
    const { total, items, selectedCustomer, discount, discountAmount } = cart.getState()
    collect({
      amount: total,
      cartItems: items,
      source: 'library',
      customerId: selectedCustomer?.id,
      discount: discountAmount,
      discountId: discount?.id,
    })
  }

  const handleChargePress = () => {
    if (isOwnerRefused) {
      return showAlert(
        'Owner checkout disabled',
        'Owner checkout is disabled in checkout settings. Please clock in with a non-owner team member to complete this sale.',
      )
    }
    if (!mayCharge)
      return showAlert('Permission required', 'Your assigned role does not allow charging the cart.')
    const { items, total } = cart.getState()
    beginPayment({ isSameSale: isSplitOf(items, total), begin: collectCart, collect })
  }
  return { isRefused: isOwnerRefused || !mayCharge, handleChargePress }
}
