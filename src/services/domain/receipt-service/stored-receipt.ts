import { isLocalPaymentId } from '@/services/domain/payments/local-payment-id'
import { getProfile } from '@/services/domain/profile-service'
import {
  getCustomerById,
  getPaymentItemsByPaymentId,
  type NamedPaymentItem,
} from '@/services/platform/database/offline-payments'
import { getCurrentUserId, queryRecords } from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'

import { type HtmlReceiptData, type ReceiptLineInput, type ReceiptPaymentInput } from './receipt-data'
import { describeSale } from './sold-receipt'

async function findOnBackend(paymentId: number, userId: string): Promise<ReceiptPaymentInput | null> {
  const { data, error } = await supabase
    .from('payments')
    .select(
      '*, customer:customers(*), lines:payment_items(*, item:pos_items(name), variation:pos_variations(name))',
    )
    .eq('id', paymentId)
    .eq('user_id', userId)
    .maybeSingle()
  if (error) console.error('Error retrieving receipt data:', error)
  if (!data) return null
  const items = data.lines.map((line) => ({
    ...line,
    itemName: line.item?.name,
    variationName: line.variation?.name,
  }))
  return { ...data, items }
}

interface StoredPayment extends ReceiptPaymentInput {
  customer_id: string | null
}

/** A sale has another id here than on the backend. Only its reference is the same. */
export async function findOnDevice(
  column: 'id' | 'reference',
  value: number | string,
): Promise<ReceiptPaymentInput | null> {
  const [payment] = await queryRecords<StoredPayment>('payments', `${column} = ?`, [value])
  if (!payment) return null
  const customer = payment.customer_id ? await getCustomerById(payment.customer_id) : null
  const items = await getPaymentItemsByPaymentId(payment.id)
  return { ...payment, customer, items: items as (NamedPaymentItem & ReceiptLineInput)[] }
}

/** Null when nobody is signed in, or the payment is not the owner's. */
export async function getReceiptDataByPaymentId(paymentId: number): Promise<HtmlReceiptData | null> {
  const userId = await getCurrentUserId()
  if (!userId) {
    console.error('Error retrieving receipt data: nobody is signed in')
    return null
  }
  const [payment, profile] = await Promise.all([
    isLocalPaymentId(paymentId) ? findOnDevice('id', paymentId) : findOnBackend(paymentId, userId),
    getProfile(userId),
  ])
  if (!payment) {
    console.log('No payment data available for receipt')
    return null
  }
  return describeSale(payment, { ...profile, business_type: null, location_type: null }, null)
}
