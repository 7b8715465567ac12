import { makeTicketCode } from '@/services/domain/ticket-service/ticket-code'
import { supabase } from '@/services/platform/supabase'

import type { OnlineSale } from './records'

// The ticket of an order has the order's id: however many registers convert it, they write the same ticket. If another
// account has that id already, the ticket gets another one, which the payment names.

export const ticketCodeOf = (ticketId: string): string => makeTicketCode(ticketId, 'ONL')

async function readOtherTicketId(orderId: string, ownerId: string): Promise<string | undefined> {
  const { data } = await supabase
    .from('payments')
    .select('provider_metadata')
    .match({ client_txn_id: orderId, user_id: ownerId })
    .maybeSingle()
    .throwOnError()
  const { ticket_id } = Object(data?.provider_metadata) as { ticket_id?: string }
  return ticket_id === orderId ? undefined : ticket_id
}

const readTicket = (id: string, ownerId: string) =>
  supabase
    .from('saved_orders')
    .select('id, ticket_code')
    .match({ id, user_id: ownerId })
    .maybeSingle()
    .throwOnError()

export async function findConvertedTicket(orderId: string, ownerId: string) {
  const [usual, otherId] = await Promise.all([
    readTicket(orderId, ownerId),
    readOtherTicketId(orderId, ownerId),
  ])
  const { data } = otherId ? await readTicket(otherId, ownerId) : usual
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
