import type { Row } from '@/services/platform/database/rows'
import { randomUUID } from '@/services/platform/device/random'
import type { CartLineDiscount } from '@/types/cart'

import type { NormalizedSaleLine, SaleLine } from './payment-lines'
import { generateClientTxnId } from './payment-record'
import { roundToCents } from '@/utils/money'

/** The columns of a sale, as its recorder fills them. */
export interface OfflinePayment extends Row {
  reference: string
  amount: number
  user_id?: string | null
  location_id?: string | null
}

/** Also fills the columns that the table insists on. */
export const toPaymentRow = (payment: OfflinePayment, now: string) => ({
  ...payment,
  api_source: payment.api_source ?? 'OFFLINE',
  product: payment.product ?? 'POS Sale',
  callback: payment.callback ?? '',
  hash: payment.hash ?? '',
  client_username: payment.client_username ?? payment.user_id ?? 'offline_user',
  mobile_no: payment.mobile_no ?? '',
  callback_status: payment.callback_status ?? 'pending',
  created_at: payment.created_at ?? now,
  updated_at: now,
  client_txn_id: payment.client_txn_id || generateClientTxnId(),
  sync_status: 'pending',
})

const toText = (value: unknown) => (value ? String(value) : null)
const toJsonText = (value: unknown) => (value == null ? null : JSON.stringify(value))

function discountOf(line: Row & NormalizedSaleLine): number {
  const { discountAmount } = Object(line.itemDiscount) as Row
  const gross = Number(line.customPrice ?? line.price ?? line.price_per_unit) * line.quantity
  return roundToCents(
    Number(discountAmount) || Number(line.manualDiscountAmount) || Math.max(0, gross - line.total_price) || 0,
  )
}

/** The columns that a receipt shows of a line, without its names. */
export function toSoldColumns(sold: SaleLine & NormalizedSaleLine) {
  const line = sold as Row & NormalizedSaleLine
  const { quantity, price_per_unit, total_price, modifiers } = line
  return {
    quantity,
    price_per_unit,
    total_price,
    discount_amount: discountOf(line),
    discount_id: (line.itemDiscount as CartLineDiscount | undefined)?.id ?? null,
    tax_amount: Number(line.taxAmount) || 0,
    tax_details: toJsonText(line.taxDetails),
    notes: toText(line.note || line.notes),
    modifiers: JSON.stringify(modifiers),
  }
}

export function toPaymentItemRow(sold: SaleLine & NormalizedSaleLine, payment: OfflinePayment, now: string) {
  const { variation_id, item_id, metadata } = sold as Row & NormalizedSaleLine
  if (!variation_id || !item_id) {
    throw new Error('Cannot store offline payment item without item_id and variation_id')
  }
  return {
    id: randomUUID(),
    variation_id,
    item_id,
    ...toSoldColumns(sold),
    user_id: payment.user_id ?? null,
    location_id: payment.location_id ?? null,
    metadata: toJsonText(metadata),
    created_at: now,
    sync_status: 'pending',
  }
}
