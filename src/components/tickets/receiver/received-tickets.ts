import type { KitchenPrintItem } from '@/services/domain/printing/kitchen-auto-printer'
import { lineNamesOf } from '@/services/domain/ticket-service/records'
import type { Ticket, TicketLine } from '@/types/ticket'

const AGE_LIMIT_MS = 300_000

type Named = Pick<Ticket, 'id' | 'ticket_name' | 'customer_name'>

export const getTicketDisplayName = ({ id, ticket_name, customer_name }: Named): string =>
  ticket_name || customer_name || `Order #${id.replace(/-/g, '').slice(0, 6).toUpperCase()}`

/** Not by its code: the codes of a location named "Only Burgers" begin with "ONL" too. */
export const isOnlineOrderTicket = ({ ticket_source }: Ticket): boolean => ticket_source === 'online'

/** A ticket without a readable date counts as recent. */
export const isRecentEnoughToPrint = (
  { created_at }: Pick<Ticket, 'created_at'>,
  referenceTime: number,
): boolean => !(Date.parse(created_at) < referenceTime - AGE_LIMIT_MS)

export const ticketItemToCartItem = (line: TicketLine): KitchenPrintItem => ({
  id: line.id,
  ticketLine: { id: line.id, origin_id: line.origin_id },
  item_id: line.item_id,
  variation_id: line.variation_id,
  name: lineNamesOf(line).item_name?.trim() || 'Item',
  variationName: line.variation_name?.trim() || null,
  quantity: line.quantity || 1,
  price: line.price_per_unit,
  totalPrice: line.total_price,
  note: line.note,
  modifiers: line.modifiers,
  departmentId: line.departmentId,
  departmentName: line.departmentName,
})
