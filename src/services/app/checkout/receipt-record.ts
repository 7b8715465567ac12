/*
 * Turns a finished sale into a stored receipt record: customer and goods come from the hand-over,
 * the amounts from the sale and the business from the app store, and all of it is saved under the
 * payment's id.
 */
import { addressOf } from '@/services/domain/receipt-service/receipt-data'
import { checkReceiptExists, saveReceiptRecord } from '@/services/domain/receipt-service/receipt-records'
import { useAppStore } from '@/store/useAppStore'
import type { Json } from '@/types/database'

import type { RecordedSale } from './progress'
import type { HandedOverPayment } from './record-payment'

/** Saves the automatic record of a payment, once, and answers its id. None before the sale has reached the backend. */
export async function saveReceiptRecordToDatabase(
  { paymentType, change, customerName, customerPhone, cartItems }: HandedOverPayment,
  { payment, reference, amount, paymentMethod }: RecordedSale,
): Promise<string | null> {
  // A part of an unfinished split has a null `payment`, and a local payment is not on the backend
  // yet. Both are ruled out before the lookup, so `checkReceiptExists` is not asked about them.
  if (!payment || payment.isLocal || (await checkReceiptExists(payment.id))) return null
  const { userProfile: business } = useAppStore.getState()
  const data = {
    generation_method: 'auto_on_payment_success',
    payment_details: { amount, paymentType, paymentMethod, changeAmount: change, reference },
    customer_info: customerName ? { name: customerName, phone: customerPhone } : null,
    business_info: business && {
      name: business.business_name || 'Your Business',
      owner: business.username || 'Business Owner',
      address: addressOf(business),
      phone: business.mobile_number,
    },
    cart_items: cartItems,
    generated_at: new Date().toISOString(),
  }
  const saved = await saveReceiptRecord(payment.id, 'standard', 'thermal', data as unknown as Json, 'success')
  return saved?.id ?? null
}
