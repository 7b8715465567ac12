import { changeIn } from '@/services/domain/payments/payment-record'
import { type PaidPart, paidPartsIn } from '@/services/domain/payments/split-methods'
import { isSuccessfulPayment } from '@/services/domain/reports/values'
import type { BusinessProfile } from '@/types/profile'
import { parseJsonList } from '@/utils/json'

import { includedTaxesOf, receiptSumsOf } from './receipt-sums'

/** Numbers may come as numeric text. */
type Amount = number | string | null

/** A payment as a receipt is made of it. */
export interface ReceiptPaymentInput {
  id: number | string
  reference: string | null
  amount: Amount
  payment_method?: string | null
  api_source?: string | null
  change_given?: Amount
  /** Taken off the whole cart. */
  discount_amount?: Amount
  discount_id?: string | null
  payment_status?: string | null
  /** Tells the parts of a split sale, or the change of a cash one. */
  response_desc?: string | null
  created_at: string | null
  customer?: {
    first_name?: string | null
    last_name?: string | null
    phone_number?: string | null
  } | null
  items?: readonly ReceiptLineInput[] | null
}

export interface ReceiptLineInput {
  id: string
  quantity: number
  price_per_unit: Amount
  total_price: Amount
  discount_amount?: Amount
  discount_id?: string | null
  notes?: string | null
  itemName?: string | null
  variationName?: string | null
  /** A list, or its JSON text. */
  modifiers?: unknown
  /** A list, or its JSON text. */
  tax_details?: unknown
}

/** Who took the payment. */
export interface ReceiptCashier {
  preferred_name?: string | null
  last_name?: string | null
  job_role?: { name?: string | null } | null
}

export interface ReceiptModifier {
  name: string
  price: number
  /** "modifier" for an option; anything else is an add-on. */
  type: unknown
  /** More than one of it on each unit. */
  quantity?: number
}

export interface ReceiptTax {
  name: string
  amount: number
  /** On top of the prices, not inside them. */
  isAdded: boolean
}

export interface HtmlReceiptItem {
  id: string
  name: string
  variationName?: string
  quantity: number
  unitPrice: number
  /** After the line's discount. */
  totalPrice: number
  discountAmount: number
  /** Only of a discount that was chosen from the list. */
  discountName?: string
  note?: string
  modifiers: ReceiptModifier[]
}

/** What every receipt of a sale tells, on whatever it is printed. */
export interface HtmlReceiptData {
  paymentId: number | string
  paymentReference: string
  amount: number
  paymentMethod: string
  /** Of a split sale. */
  paidParts?: PaidPart[]
  paymentType: string
  changeAmount: number
  customerName?: string
  customerPhone?: string
  businessName: string
  businessOwner: string
  businessType?: string
  businessAddress: string
  businessPhone?: string
  cashierName?: string
  cashierRole?: string
  items: HtmlReceiptItem[]
  /** Before all discounts. */
  subtotal: number
  discount: number
  /** What of `discount` was taken off the whole sale, if it was chosen from the list. */
  namedDiscount?: { name: string; amount: number }
  taxes: ReceiptTax[]
  total: number
  /** Such as "UNPAID" or "FAILED", of a sale that does not count as paid. */
  unpaidStatus?: string
  createdAt: string
}

const toNumber = (amount: Amount | undefined) => Number(amount ?? 0) || 0

const joinNames = (...names: (string | null | undefined)[]) =>
  names
    .map((name) => name ?? '')
    .join(' ')
    .trim()

export function parseReceiptModifiers(stored: unknown): ReceiptModifier[] {
  const modifiers = Array.isArray(stored) ? stored : parseJsonList(stored)
  return modifiers.map((modifier) => {
    const { name, price, type, quantity } = Object(modifier) as Record<string, unknown>
    const count = Number(quantity) > 1 && { quantity: Number(quantity) }
    return { name: String(name ?? ''), price: Number(price) || 0, type, ...count }
  })
}

/** In one line, without the parts that are empty. */
export const addressOf = (profile: Partial<BusinessProfile> | null): string =>
  [profile?.address_line_1, profile?.address_line_2, profile?.city, profile?.postal_code]
    .filter(Boolean)
    .join(', ')

/** No receipt may pass for proof of a payment that did not come in. */
export const unpaidStatusOf = (payment: Pick<ReceiptPaymentInput, 'payment_status'>): string | undefined =>
  isSuccessfulPayment(payment) ? undefined : payment.payment_status?.toUpperCase()

const toReceiptItem = (line: ReceiptLineInput, discountNames: DiscountNames): HtmlReceiptItem => ({
  id: line.id,
  name: line.itemName || 'Unknown Item',
  variationName: line.variationName || undefined,
  quantity: line.quantity,
  unitPrice: toNumber(line.price_per_unit),
  totalPrice: toNumber(line.total_price),
  discountAmount: toNumber(line.discount_amount),
  discountName: discountNames.get(line.discount_id ?? ''),
  note: line.notes || undefined,
  modifiers: parseReceiptModifiers(line.modifiers),
})

export function toTaxedLine({ total_price, tax_details }: ReceiptLineInput) {
  const stored = Array.isArray(tax_details) ? tax_details : parseJsonList(tax_details)
  const taxDetails = stored.map((tax) => {
    const { name, method, amount } = Object(tax) as Record<string, unknown>
    return {
      name: String(name || 'Tax'),
      method: method === 'inclusive' ? ('inclusive' as const) : ('additive' as const),
      amount: Number(amount) || 0,
    }
  })
  return { totalPrice: toNumber(total_price), taxDetails }
}

/** A line and the whole cart can each have a discount: the customer sees both taken off. */
function sumUp(
  lines: readonly ReceiptLineInput[],
  total: number,
  cartDiscount: number,
  discountName?: string,
) {
  if (lines.length === 0) return { subtotal: 0, discount: cartDiscount, taxes: [], total }
  const taxed = lines.map(toTaxedLine)
  const sums = receiptSumsOf(taxed, total, cartDiscount)
  const lineDiscounts = lines.reduce((sum, line) => sum + toNumber(line.discount_amount), 0)
  return {
    subtotal: sums.subtotal + lineDiscounts,
    discount: sums.discount + lineDiscounts,
    ...(discountName && { namedDiscount: { name: discountName, amount: sums.discount } }),
    taxes: [
      ...includedTaxesOf(taxed).map((tax) => ({ ...tax, isAdded: false })),
      ...sums.addedTaxes.map((tax) => ({ ...tax, isAdded: true })),
    ],
    total,
  }
}

/** By their ids. */
type DiscountNames = ReadonlyMap<string, string>

export async function createReceiptDataFromPayment(
  payment: ReceiptPaymentInput,
  profile: Partial<BusinessProfile>,
  cashier?: ReceiptCashier | null,
  discountNames: DiscountNames = new Map(),
): Promise<HtmlReceiptData> {
  const { customer } = payment
  const amount = toNumber(payment.amount)
  const lines = payment.items ?? []
  return {
    paymentId: payment.id,
    paymentReference: payment.reference ?? '',
    amount,
    paymentMethod: payment.payment_method || 'Cash',
    paidParts: paidPartsIn(payment.response_desc),
    paymentType: payment.api_source || 'Sale',
    changeAmount: toNumber(payment.change_given) || changeIn(payment.response_desc),
    ...(customer && {
      customerName: joinNames(customer.first_name, customer.last_name),
      customerPhone: customer.phone_number || undefined,
    }),
    businessName: profile.business_name || 'Your Business',
    businessOwner: profile.username || 'Business Owner',
    businessType: profile.business_type || undefined,
    businessAddress:
      addressOf(profile) ||
      (profile.location_type === 'Mobile location' ? 'Mobile Business' : 'Business Address'),
    businessPhone: profile.mobile_number || undefined,
    ...(cashier && {
      cashierName: joinNames(cashier.preferred_name, cashier.last_name),
      cashierRole: cashier.job_role?.name || undefined,
    }),
    items: lines.map((line) => toReceiptItem(line, discountNames)),
    ...sumUp(lines, amount, toNumber(payment.discount_amount), discountNames.get(payment.discount_id ?? '')),
    unpaidStatus: unpaidStatusOf(payment),
    createdAt: payment.created_at ?? new Date().toISOString(),
  }
}
