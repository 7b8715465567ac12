import { randomUUID } from 'node:crypto'

import { longAgo } from './catalog'

/** A ticket as the device keeps it until the backend has it. */
export const aTicket = (over: object = {}) => ({
  id: randomUUID(),
  user_id: randomUUID(),
  status: 'active',
  total_amount: 2501,
  ticket_name: 'Table 4',
  created_at: longAgo,
  updated_at: longAgo,
  sync_status: 'pending',
  ...over,
})

export const aTicketLine = (over: object = {}) => ({
  id: randomUUID(),
  item_id: randomUUID(),
  variation_id: randomUUID(),
  quantity: 2,
  price_per_unit: 1250.5,
  total_price: 2501,
  item_name: 'Chapati',
  modifiers: '[]',
  is_new: 0,
  created_at: longAgo,
  updated_at: longAgo,
  sync_status: 'pending',
  ...over,
})
