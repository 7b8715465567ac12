import { makeTicketCode } from '@/services/domain/ticket-service/ticket-code'
import { supabase } from '@/services/platform/supabase'

import type { OnlineSale } from './records'

// The ticket of an order has the order's id: however many registers convert it, they write the same ticket.

export const ticketCodeOf = (orderId: string): string => makeTicketCode(orderId, 'ONL')

export async function findConvertedTicket(orderId: string, ownerId: string) {
  const { data } = await supabase
    .from('saved_orders')
    .select('id, ticket_code')
    .match({ id: orderId, user_id: ownerId })
    .maybeSingle()
    .throwOnError()
  return data && { ticketId: data.id, ticketCode: data.ticket_code }
}

/** The backend adds the number of the payment to its notes. */
export const toTicketRow = (
  { order, businessOwnerId, locationId, teamMemberId, createdBy, assignedTo }: OnlineSale,
  now: string,
) => ({
  id: order.id,
  user_id: businessOwnerId,
  status: 'completed',
  notes: [order.customer_notes, `Online order ${order.id}`].filter(Boolean).join('\n'),
  total_amount: order.total_amount,
  discount_amount: 0,
  ticket_name: `Online ${order.customer_name}`,
  ticket_code: ticketCodeOf(order.id),
  ticket_source: 'online',
  assigned_to: assignedTo || createdBy || null,
  created_by: createdBy || null,
  completed_by: teamMemberId,
  completed_at: now,
  created_at: now,
  updated_at: now,
  location_id: locationId,
})
