import { sanitizeCartItems, sanitizeNumber } from '@/services/domain/cart/payment-context'
import type { CartLine } from '@/types/cart'

/** How the payment-success screen gets a payment: the fields of a hand-over, all of them text. */
export interface PaymentSuccessParams {
  /** Of this payment: with a split, of the part. */
  amount?: string
  paymentType?: string
  paymentMethod?: string
  /** Empty while the payment is still to be recorded, like `paymentId`. */
  reference?: string
  paymentId?: string
  pending?: string
  cartItems?: string
  customerId?: string
  customerName?: string
  customerPhone?: string
  discount?: string
  discountId?: string
  source?: string
  change?: string
  /** The cashier's, of a payment that is still to be recorded. */
  note?: string
  /** Of the phone request that has paid this part of a split. */
  pushReference?: string
  snippePaymentReference?: string
  snippeSessionReference?: string
  snippeCheckoutUrl?: string
  ticketId?: string
  ticketCode?: string
  ticketName?: string
  transactionId?: string
  orderId?: string
  creditSale?: string
  amountPaid?: string
  balanceDue?: string
  providerReference?: string
  providerMetadata?: string
}

/** What is still to be done about a payment when its success screen opens. */
export type PendingKind = 'record' | 'split' | 'snippe_mobile' | 'snippe_session' | 'recorded'

const pendingKinds = new Map<string | undefined, PendingKind>([
  ['1', 'record'],
  ['true', 'record'],
  ['split', 'split'],
  ['snippe_mobile', 'snippe_mobile'],
  ['snippe_session', 'snippe_session'],
])

/** Leaves out what has no value and writes numbers and booleans as text. Lists stay lists. */
export function sanitizeParams(params: Record<string, unknown>): Record<string, unknown> {
  const present = Object.entries(params).filter(([, value]) => value !== undefined && value !== null)
  return Object.fromEntries(
    present.map(([name, value]) => [
      name,
      typeof value === 'number' || typeof value === 'boolean' ? String(value) : value,
    ]),
  )
}

/** The parameters as the payment-success screen uses them. A host that renders the screen may give the lines as a list. */
export function readPaymentSuccessParams(
  params: Omit<PaymentSuccessParams, 'cartItems'> & { cartItems?: string | CartLine[] },
) {
  const paymentId = params.paymentId ?? ''
  return {
    ...params,
    amount: sanitizeNumber(params.amount, 0),
    paymentType: params.paymentType || 'Payment',
    paymentMethod: params.paymentMethod ?? '',
    reference: params.reference ?? '',
    paymentId: /^\d+$/.test(paymentId) ? Number(paymentId) : null,
    pending: pendingKinds.get(params.pending?.toLowerCase()) ?? 'recorded',
    cartItems: sanitizeCartItems(params.cartItems),
    discount: sanitizeNumber(params.discount, 0),
    change: sanitizeNumber(params.change, 0),
  }
}
