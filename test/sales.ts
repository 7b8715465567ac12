import { randomUUID } from 'node:crypto'

import { longAgo } from './catalog'

/** A sale as it is stored on the device, without its number there. */
export const aPayment = (over: object = {}) => ({
  reference: `SALE-${randomUUID().slice(0, 8)}`,
  api_source: 'TERMINAL',
  amount: 12505,
  product: 'POS Sale',
  callback: '',
  hash: '',
  client_username: 'offline_user',
  mobile_no: '',
  callback_status: 'pending',
  payment_status: 'completed',
  payment_method: 'cash',
  client_txn_id: randomUUID(),
  created_at: longAgo,
  updated_at: longAgo,
  sync_status: 'pending',
  ...over,
})

export const aPaymentItem = (over: object = {}) => ({
  id: randomUUID(),
  payment_id: '1',
  variation_id: randomUUID(),
  item_id: randomUUID(),
  quantity: 1,
  price_per_unit: 1250.5,
  total_price: 1250.5,
  discount_amount: 0,
  tax_amount: 0,
  modifiers: '[]',
  created_at: longAgo,
  sync_status: 'pending',
  ...over,
})

export const aSaleMovement = (over: object = {}) => ({
  id: randomUUID(),
  variation_id: randomUUID(),
  quantity_delta: -1,
  movement_type: 'sale_deduction',
  reference_type: 'sale',
  actor_type: 'system',
  allow_negative: 0,
  created_at: longAgo,
  sync_status: 'pending',
  ...over,
})
