import type { CartLine, PaymentContext, PaymentReturnTarget } from '@/types/cart'
import { parseJsonList } from '@/utils/json'

import type { POSCart } from './cart-store'

/** For all that is in the cart. */
export const paymentContextOf = (cart: POSCart): PaymentContext => ({
  amount: cart.total,
  cartItems: cart.items,
  source: 'library',
  customerId: cart.selectedCustomer?.id,
  discount: cart.discountAmount,
  discountId: cart.discount?.id,
})

// Route parameters arrive as text, numbers and lists among them

export function sanitizeNumber(value: unknown, fallback: number): number {
  const isText = typeof value === 'string' && /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(value.trim())
  const number = isText ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback
}

export const sanitizeString = (value: unknown): string | undefined =>
  typeof value === 'string' ? value : undefined

const sanitizeList = (value: unknown): unknown[] => (Array.isArray(value) ? value : parseJsonList(value))

export const sanitizeCartItems = (value: unknown) => sanitizeList(value) as CartLine[]

export const sanitizeStringArray = (value: unknown): string[] =>
  sanitizeList(value).filter((entry) => typeof entry === 'string')

const returnTargets: readonly unknown[] = ['paymentMethods', 'more', 'providerSelection']

export const sanitizeReturnTarget = (value: unknown): PaymentReturnTarget | undefined =>
  returnTargets.includes(value) ? (value as PaymentReturnTarget) : undefined

type Loose = { [Field in keyof PaymentContext]: unknown }
type Normalized = PaymentContext &
  Required<Pick<PaymentContext, 'amount' | 'cartItems' | 'source' | 'providers'>>

/** Every receiver applies this before it reads a context. Unknown fields stay as they are. */
export function normalizePaymentContext(context: Loose): Normalized
export function normalizePaymentContext(context: Loose | null | undefined): Normalized | null
export function normalizePaymentContext(context: Loose | null | undefined): Normalized | null {
  if (!context) return null
  return {
    ...(context as PaymentContext),
    amount: sanitizeNumber(context.amount, 0),
    cartItems: sanitizeCartItems(context.cartItems),
    source: sanitizeString(context.source) || 'library',
    customerId: sanitizeString(context.customerId),
    discount: context.discount === undefined ? undefined : sanitizeNumber(context.discount, 0),
    discountId: sanitizeString(context.discountId),
    paymentType: sanitizeString(context.paymentType),
    paymentCategory: sanitizeString(context.paymentCategory),
    providers: sanitizeStringArray(context.providers),
    selectedNetwork: sanitizeString(context.selectedNetwork),
    returnTo: sanitizeReturnTarget(context.returnTo),
  }
}
