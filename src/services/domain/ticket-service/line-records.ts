import type { TicketBundle, TicketLineRow } from '@/types/ticket'
import { parseJsonList } from '@/utils/json'

/** A line as it is sent to the backend. */
export const toLineRecord = (line: TicketLineRow, ticket: TicketBundle['ticket'] | null) => ({
  id: line.id,
  saved_order_id: line.saved_order_id,
  item_id: line.item_id || null,
  variation_id: line.variation_id,
  quantity: line.quantity,
  price_per_unit: line.price_per_unit,
  total_price: line.total_price,
  status: line.status || 'pending',
  note: line.note || null,
  modifiers: (Array.isArray(line.modifiers) ? line.modifiers : parseJsonList(line.modifiers)) as string[],
  is_new: Boolean(line.is_new),
  location_id: line.location_id || ticket?.location_id || null,
  created_at: line.created_at || ticket?.created_at,
  updated_at: line.updated_at || ticket?.updated_at,
})
