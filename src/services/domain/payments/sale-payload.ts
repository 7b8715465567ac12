import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import type { Database, Json } from '@/types/database'

// What is sent to "sync_offline_payment" for a sale

type Tables = Database['public']['Tables']
/** Rows as this device stores them: the backend's columns, JSON as text, and an id of the device's own. */
export type StoredPayment = Tables['payments']['Row']
export type StoredLine = Tables['payment_items']['Row']

export type SentPayment = ReturnType<typeof toSentPayment>

export function toSentPayment(payment: StoredPayment, userId: string) {
  const now = new Date().toISOString()
  return {
    reference: payment.reference,
    client_txn_id: payment.client_txn_id,
    api_source: payment.api_source || 'OFFLINE',
    provider_id: payment.provider_id ?? null,
    amount: Number(payment.amount) || 0,
    product: payment.product || 'POS Sale',
    callback: payment.callback || '',
    hash: payment.hash || '',
    client_username: payment.client_username || payment.user_id || userId,
    mobile_no: payment.mobile_no || '',
    callback_status: payment.callback_status || 'pending',
    response_order_id: payment.response_order_id || null,
    response_code: payment.response_code ?? null,
    response_desc: payment.response_desc || null,
    response_source: payment.response_source || null,
    payment_status: payment.payment_status || 'completed',
    created_at: payment.created_at || now,
    updated_at: payment.updated_at || now,
    user_id: payment.user_id,
    payment_method: payment.payment_method || null,
    customer_id: payment.customer_id || null,
    discount_amount: Number(payment.discount_amount) || 0,
    discount_id: payment.discount_id || null,
    location_id: payment.location_id || getCurrentLocationId(),
    team_member_id: payment.team_member_id,
    provider_reference: payment.provider_reference || null,
    provider_metadata: payment.provider_metadata || null,
    status_reason: payment.status_reason || null,
    shift_log_id: payment.shift_log_id,
  }
}

/** A column of the device that holds JSON as text; unreadable text counts as nothing. */
function parseStored(value: Json): Json {
  if (typeof value !== 'string') return value
  try {
    return JSON.parse(value) as Json
  } catch {
    return null
  }
}

export function toSentLine(item: StoredLine, userId: string) {
  const modifiers = parseStored(item.modifiers)
  return {
    id: item.id,
    variation_id: item.variation_id,
    item_id: item.item_id,
    quantity: Number(item.quantity) || 1,
    price_per_unit: Number(item.price_per_unit) || 0,
    total_price: Number(item.total_price) || 0,
    discount_amount: Number(item.discount_amount) || 0,
    discount_id: item.discount_id || null,
    tax_amount: Number(item.tax_amount) || 0,
    notes: item.notes || null,
    user_id: item.user_id || userId,
    created_at: item.created_at || new Date().toISOString(),
    location_id: item.location_id || null,
    tax_details: parseStored(item.tax_details),
    modifiers: Array.isArray(modifiers) ? modifiers : [],
  }
}
