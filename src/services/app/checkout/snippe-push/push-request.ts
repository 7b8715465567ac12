/*
 * Prepares a mobile money push: it looks for a reason not to send one, makes a key and builds the
 * request for the gateway. The check goes from connection to settings to phone number and stops at
 * the first obstacle; null means that the push can go. A repeated request must carry its first
 * key, so the key is passed in and not made while building.
 */
import { settings } from '@/constants/settings'
import {
  getSnippeConfigHealth,
  normalizeTzPhone,
  type SnippeMobileRequest,
} from '@/services/domain/payments/snippe/snippe-service'

import type { PushSale } from './kept-pushes'

const SETTING_NAMES = { api_key: 'API key', webhook_url: 'Webhook URL' }

/** Why no push can go to this number now, as an alert. */
export async function findPushObjection(
  typedPhone: string,
  isOnline: boolean,
): Promise<[title: string, message: string] | null> {
  if (!isOnline) return ['No Internet Connection', 'Mobile money push requires internet.']
  const { available, missing } = await getSnippeConfigHealth('checkout')
  if (!available) {
    const names = missing.map((setting) => SETTING_NAMES[setting]).join(' and ')
    return [
      'Snippe Not Configured',
      `Missing Snippe ${names} for Tanzania checkout. Update Super Admin > Payments > snippe (TZ, checkout).`,
    ]
  }
  const phone = normalizeTzPhone(typedPhone)
  if (!phone) return ['Phone required', 'Enter a mobile number to send the payment push.']
  // Exactly twelve digits after normalizing: 255 and nine more.
  if (/^255\d{9}$/.test(phone)) return null
  return ['Invalid phone number', 'Enter a valid Tanzania mobile number (e.g. 07XXXXXXXX).']
}

/**
 * The random part, 0 to 9999, tells apart pushes made in the same millisecond, though not with
 * certainty.
 */
export const createPushKey = (): string => `pos-mm-${Date.now()}-${Math.floor(Math.random() * 10_000)}`

export function pushRequestOf(sale: PushSale, idempotencyKey: string): SnippeMobileRequest {
  // 'Asha Maria Juma' becomes 'Asha' and 'Maria Juma'. An empty name becomes 'Customer' and
  // 'Name'.
  const [firstname, ...otherNames] = sale.customerName.split(/\s+/)
  return {
    amount: sale.amount,
    context: 'checkout',
    phoneNumber: sale.phone,
    customer: {
      firstname: firstname || 'Customer',
      lastname: otherNames.join(' ') || 'Name',
      email: sale.customerEmail || settings.placeholderCustomerEmail,
    },
    metadata: {
      source: 'zolva-point-of-sale',
      payment_category: sale.paymentCategory ?? '',
      payment_method: sale.paymentMethod,
      customer_id: sale.customerId ?? '',
    },
    idempotencyKey,
  }
}
