import { backendNow } from '@/services/platform/backend-clock'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { withTimeLimit } from '@/utils/time'

import { currentSaleOrigin, makeSale, type SaleDetails } from './make-sale'
import { assertManualRecordedPaymentPolicy, assertPaymentPolicy } from './payment-policy'
import {
  CASH_PROVIDER,
  clientTxnIdOf,
  creditSaleColumns,
  describeTender,
  gatewayColumns,
  generatePrefixedReference,
  getCardProvider,
  manualPaymentColumns,
  type PaymentProvider,
  type RecordedPayment,
} from './payment-record'
import { normalizeSplitPaymentMethod, type SplitPaymentPart, splitSummary } from './split-methods'

// One function for each way of paying

/** For money that the shop takes without a gateway. */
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

export interface CashSale extends Omit<SaleDetails, 'isOnline'> {
  reference: string
  /** By default the exact amount. */
  amountTendered?: number
}

export function storeCashPaymentInfo(sale: CashSale): Promise<RecordedPayment> {
  const { amount, reference, amountTendered = amount } = sale
  return makeSale({
    ...sale,
    tag: 'storeCashPaymentInfo',
    assertAllowed: () => assertPaymentPolicy('sale.cash', amount),
    payment: {
      ...takenHere,
      reference,
      api_source: 'TERMINAL',
      payment_method: 'cash',
      provider_id: CASH_PROVIDER.id,
      response_desc: describeTender(amountTendered, amount),
    },
    isOnline: true,
  })
}

export interface CardSale extends SaleDetails {
  reference: string
  /** A key of `CARD_PROVIDERS`. */
  cardType?: string
}

export function storeCardPaymentInfo(sale: CardSale): Promise<RecordedPayment> {
  const { amount, reference, cardType = 'GENERIC', isOnline = true } = sale
  return makeSale({
    ...sale,
    tag: 'storeCardPaymentInfo',
    assertAllowed: () => assertPaymentPolicy(isOnline ? 'sale.card.online' : 'sale.card.offline', amount),
    payment: {
      ...gatewayColumns(backendNow()),
      reference,
      api_source: 'CARD_PAYMENT',
      payment_method: 'card',
      provider_id: getCardProvider(cardType).id,
      product: 'POS_SALE',
      mobile_no: '',
      callback_status: 'Success',
      payment_status: 'Success',
    },
  })
}

export interface MobileSale extends SaleDetails {
  reference: string
  phoneNumber: string
  provider: PaymentProvider
}

/** Recorded before the customer has confirmed. The gateway's answer then changes the status. */
export function storeMobilePaymentInfo(sale: MobileSale): Promise<RecordedPayment> {
  const { amount, reference, phoneNumber, provider } = sale
  return makeSale({
    ...sale,
    tag: 'storeMobilePaymentInfo',
    assertAllowed: () => assertPaymentPolicy('sale.card.online', amount),
    payment: {
      ...gatewayColumns(backendNow()),
      reference,
      api_source: 'QUENDARIX',
      payment_method: 'mobile',
      provider_id: provider.id,
      product: 'POS_SALE',
      mobile_no: phoneNumber,
      callback_status: 'Pending',
      payment_status: 'Pending',
    },
  })
}

export interface ManualSale extends SaleDetails {
  paymentType: string
  selectedNetwork?: string | null
  note?: string | null
}

/** A payment that the shop tracks by hand: a cheque, a till number, a bank's own terminal, a delivery service. */
export function recordMorePaymentOption(sale: ManualSale): Promise<RecordedPayment> {
  const { amount, paymentType, selectedNetwork, note } = sale
  return makeSale({
    ...sale,
    tag: 'recordMorePaymentOption',
    assertAllowed: () => assertManualRecordedPaymentPolicy(paymentType, amount),
    payment: {
      ...takenHere,
      ...manualPaymentColumns(paymentType, selectedNetwork),
      reference: generatePrefixedReference('MORE'),
      response_desc: note || `${paymentType} payment recorded`,
    },
  })
}

/**
 * The sale is saved only after this look-up, so it must be short. Without its answer the backend still stores the sale
 * once.
 */
const LOOK_UP_MS = 1000

/** Finds the sale even if this device no longer has it. */
async function findOnBackend(reference: string): Promise<RecordedPayment | null> {
  if (!(await mayBeOnline())) return null
  const search = supabase.from('payments').select('id, reference').eq('reference', reference)
  const { data, error } = await search.maybeSingle()
  if (error) console.warn('[recordSplitPayment] The backend could not be asked for the payment:', error)
  return data && { ...data, isLocal: false }
}

export interface SplitSale extends Omit<SaleDetails, 'clientTxnId'> {
  parts: readonly SplitPaymentPart[]
  /** Serves as the `clientTxnId` of other sales does. */
  reference?: string
}

/** One sale paid in several parts. */
export async function recordSplitPayment(sale: SplitSale): Promise<RecordedPayment> {
  const { amount, parts, reference, isOnline = true, origin = currentSaleOrigin() } = sale
  const recorded =
    reference && isOnline && (await withTimeLimit(findOnBackend(reference), LOOK_UP_MS, () => null))
  if (recorded) {
    sale.onSaved?.(recorded)
    return recorded
  }
  const isAllCash = parts.every((part) => normalizeSplitPaymentMethod(part) === 'cash')
  return makeSale({
    ...sale,
    origin,
    tag: 'recordSplitPayment',
    assertAllowed: () => assertManualRecordedPaymentPolicy(isAllCash ? 'Cash' : 'Split', amount),
    payment: {
      ...takenHere,
      reference: reference || generatePrefixedReference('SPLIT'),
      api_source: 'SPLIT',
      payment_method: 'split',
      response_desc: splitSummary(amount, parts),
    },
    clientTxnId: reference ? clientTxnIdOf(reference) : undefined,
  })
}

export interface CreditSale extends SaleDetails {
  reference: string
  customerId: string
  /** What is paid at once. `amount` is the whole price. */
  amountPaid: number
  customerNote?: string
  /** ISO time. */
  dueDate?: string | null
}

/** A sale that is paid later, in whole or in part. */
export function storeCreditSalePayment(sale: CreditSale): Promise<RecordedPayment> {
  const { reference, customerNote = '', dueDate = null } = sale
  const [total, paid] = [Number(sale.amount) || 0, Number(sale.amountPaid) || 0]
  const date = backendNow().toISOString()
  return makeSale({
    ...sale,
    amount: total,
    tag: 'storeCreditSalePayment',
    announced: { creditSale: true },
    payment: {
      ...takenHere,
      reference,
      ...creditSaleColumns({ total, paid, note: customerNote, dueDate, date }),
      api_source: 'CREDIT_SALE',
      payment_method: 'credit',
      product: 'Credit Sale',
      created_at: date,
    },
  })
}
