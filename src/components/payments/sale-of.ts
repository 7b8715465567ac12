import { normalizePaymentContext } from '@/services/domain/cart/payment-context'
import type { PaymentContext } from '@/types/cart'

/** What every payment sheet hands on to the next, out of its properties or a choice's text parameters. */
export function saleOf(context: { [Field in keyof PaymentContext]: unknown }) {
  const { amount, cartItems, source, customerId, discount = 0, discountId } = normalizePaymentContext(context)
  return { amount, cartItems, source, customerId, discount, discountId }
}

export type Sale = ReturnType<typeof saleOf>
