import { getCurrentUserId } from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'

import type { PaymentAttributionOverride } from './attribution'
import { makeSale } from './make-sale'
import { isNetworkAvailable } from '@/services/platform/network-probe'
import type { SaleLine } from './payment-lines'
import { assertManualRecordedPaymentPolicy, assertPaymentPolicy } from './payment-policy'
import {
  CASH_PROVIDER,
  clientTxnIdOf,
  creditSaleColumns,
  difference,
  gatewayColumns,
  generatePrefixedReference,
  getCardProvider,
  manualPaymentColumns,
  type PaymentProvider,
  type RecordedPayment,
} from './payment-record'
import { normalizeSplitPaymentMethod, type SplitPaymentPart, splitSummary } from './split-methods'

// One recorder for each way of paying. Each takes a `clientTxnId` last, a split its reference: whoever may have to repeat
// a recording (after a failure, a reload, a double tap) makes one before the first try and passes the same again. The
// sale is then completed, never made twice.

/** Money that the shop has taken by itself. */
const takenHere = {
  callback: 'N/A',
  hash: 'N/A',
  client_username: 'terminal_user',
  mobile_no: 'N/A',
  callback_status: 'Success',
  payment_status: 'completed',
  provider_id: null,
  product: 'Terminal Sale',
}

const commonColumns = (
  amount: number,
  customerId: string | null | undefined,
  discountAmount: number,
  discountId: string | null,
) => ({
  amount,
  customer_id: customerId || null,
  discount_amount: discountAmount,
  discount_id: discountId,
})

export async function storeCashPaymentInfo(
  amount: number,
  reference: string,
  amountTendered: number,
  customerId?: string | null,
  discountAmount = 0,
  discountId: string | null = null,
  cartItems: readonly SaleLine[] = [],
  attribution?: PaymentAttributionOverride | null,
  clientTxnId?: string,
): Promise<RecordedPayment> {
  return makeSale({
    tag: 'storeCashPaymentInfo',
    assertAllowed: () => assertPaymentPolicy('sale.cash', amount),
    payment: {
      ...takenHere,
      ...commonColumns(amount, customerId, discountAmount, discountId),
      reference,
      api_source: 'TERMINAL',
      payment_method: 'cash',
      provider_id: CASH_PROVIDER.id,
      response_desc: `Amount tendered: ${amountTendered}, Change: ${difference(amountTendered, amount)}`,
    },
    lines: cartItems,
    attribution,
    isOnline: true,
    clientTxnId,
  })
}

export async function storeCardPaymentInfo(
  amount: number,
  reference: string,
  cardType = 'GENERIC',
  customerId?: string | null,
  discountAmount = 0,
  discountId: string | null = null,
  cartItems: readonly SaleLine[] = [],
  isOnline = true,
  attribution?: PaymentAttributionOverride | null,
  clientTxnId?: string,
): Promise<RecordedPayment> {
  return makeSale({
    tag: 'storeCardPaymentInfo',
    assertAllowed: () => assertPaymentPolicy(isOnline ? 'sale.card.online' : 'sale.card.offline', amount),
    payment: {
      ...gatewayColumns(new Date()),
      ...commonColumns(amount, customerId, discountAmount, discountId),
      reference,
      api_source: 'CARD_PAYMENT',
      payment_method: 'card',
      provider_id: getCardProvider(cardType).id,
      product: 'POS_SALE',
      mobile_no: '',
      callback_status: 'Success',
      payment_status: 'Success',
    },
    lines: cartItems,
    attribution,
    isOnline,
    clientTxnId,
  })
}

/** Before the customer has confirmed: the gateway's answer changes the status. */
export async function storeMobilePaymentInfo(
  amount: number,
  reference: string,
  phoneNumber: string,
  provider: PaymentProvider,
  customerId?: string | null,
  discountAmount = 0,
  discountId: string | null = null,
  cartItems: readonly SaleLine[] = [],
  isOnline = true,
  attribution?: PaymentAttributionOverride | null,
  clientTxnId?: string,
): Promise<RecordedPayment> {
  return makeSale({
    tag: 'storeMobilePaymentInfo',
    assertAllowed: () => assertPaymentPolicy('sale.card.online', amount),
    payment: {
      ...gatewayColumns(new Date()),
      ...commonColumns(amount, customerId, discountAmount, discountId),
      reference,
      api_source: 'QUENDARIX',
      payment_method: 'mobile',
      provider_id: provider.id,
      product: 'POS_SALE',
      mobile_no: phoneNumber,
      callback_status: 'Pending',
      payment_status: 'Pending',
    },
    lines: cartItems,
    attribution,
    isOnline,
    clientTxnId,
  })
}

/** A payment that the shop tracks by hand: a cheque, a till number, a bank's own terminal, a delivery service. */
export async function recordMorePaymentOption(
  amount: number,
  paymentType: string,
  selectedNetwork?: string | null,
  note?: string | null,
  cartItems: readonly SaleLine[] = [],
  customerId?: string | null,
  discountAmount = 0,
  discountId: string | null = null,
  isOnline = true,
  clientTxnId?: string,
): Promise<RecordedPayment> {
  return makeSale({
    tag: 'recordMorePaymentOption',
    assertAllowed: () => assertManualRecordedPaymentPolicy(paymentType, amount),
    payment: {
      ...takenHere,
      ...commonColumns(amount, customerId, discountAmount, discountId),
      ...manualPaymentColumns(paymentType, selectedNetwork),
      reference: generatePrefixedReference('MORE'),
      response_desc: note || `${paymentType} payment recorded`,
    },
    lines: cartItems,
    isOnline,
    clientTxnId,
  })
}

/** Also finds a sale whose copy here is gone. */
async function findOnBackend(reference: string): Promise<RecordedPayment | null> {
  if (!(await isNetworkAvailable())) return null
  const search = supabase.from('payments').select('id, reference').eq('reference', reference)
  const { data, error } = await search.maybeSingle()
  if (error) console.warn('[recordSplitPayment] The backend could not be asked for the payment:', error)
  return data && { ...data, isLocal: false }
}

/** One sale paid in several parts. With a reference it can be repeated: the sale is then completed, not made twice. */
export async function recordSplitPayment(
  amount: number,
  parts: readonly SplitPaymentPart[],
  cartItems: readonly SaleLine[] = [],
  customerId?: string | null,
  discountAmount = 0,
  discountId: string | null = null,
  isOnline = true,
  reference?: string,
): Promise<RecordedPayment | null> {
  const recorded = reference && isOnline ? await findOnBackend(reference) : null
  if (recorded) return recorded
  const isAllCash = parts.every((part) => normalizeSplitPaymentMethod(part) === 'cash')
  return makeSale({
    tag: 'recordSplitPayment',
    assertAllowed: () => assertManualRecordedPaymentPolicy(isAllCash ? 'Cash' : 'Split', amount),
    payment: {
      ...takenHere,
      ...commonColumns(amount, customerId, discountAmount, discountId),
      reference: reference || generatePrefixedReference('SPLIT'),
      api_source: 'SPLIT',
      payment_method: 'split',
      response_desc: splitSummary(amount, parts),
    },
    lines: cartItems,
    isOnline,
    clientTxnId: reference ? clientTxnIdOf(reference) : undefined,
  })
}

/** A sale that is paid later, in whole or in part. */
export async function storeCreditSalePayment(
  totalAmount: number,
  amountPaid: number,
  reference: string,
  customerId: string,
  customerNote = '',
  dueDate: string | null = null,
  discountAmount = 0,
  discountId: string | null = null,
  cartItems: readonly SaleLine[] = [],
  isOnline = true,
  clientTxnId?: string,
): Promise<RecordedPayment> {
  if (!(await getCurrentUserId())) throw new Error('Authentication required')
  const [total, paid] = [Number(totalAmount) || 0, Number(amountPaid) || 0]
  const date = new Date().toISOString()
  return makeSale({
    tag: 'storeCreditSalePayment',
    payment: {
      ...takenHere,
      ...commonColumns(total, customerId, discountAmount, discountId),
      reference,
      ...creditSaleColumns({ total, paid, note: customerNote, dueDate, date }),
      api_source: 'CREDIT_SALE',
      payment_method: 'credit',
      product: 'Credit Sale',
      created_at: date,
    },
    lines: cartItems,
    isOnline,
    clientTxnId,
  })
}
