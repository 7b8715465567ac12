import { normalizePaymentContext } from '@/services/domain/cart/payment-context'
import type { PaymentContext } from '@/types/cart'

/** The sale that a payment sheet passes on to the next one. It comes from the sheet's props, or as texts from a route. */
export function saleOf(context: { [Field in keyof PaymentContext]: unknown }) {
  const { amount, cartItems, source, customerId, discount = 0, discountId } = normalizePaymentContext(context)
  return { amount, cartItems, source, customerId, discount, discountId }
}

export type Sale = ReturnType<typeof saleOf>
