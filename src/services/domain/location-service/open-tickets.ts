import { ticketNameOf } from '@/services/domain/ticket-service/ticket-code'
import { supabase } from '@/services/platform/supabase'
import { logFailure } from '@/utils/errors'

const OPEN = ['active', 'scheduled']

/** Open tickets are shown only by the registers of their location. The oldest first. */
export async function listOpenTicketNames(locationId: string): Promise<string[]> {
  const { data } = await supabase
    .from('tickets_with_team_info')
    .select('id, ticket_name, customer_name, ticket_code')
    .eq('location_id', locationId)
    .in('status', OPEN)
    .order('created_at')
    .throwOnError()
  return data.map((ticket) => ticket.ticket_name || ticket.customer_name || ticketNameOf(ticket))
}

export const moveOpenTickets = (from: string, to: string): Promise<void> =>
  logFailure('Failed to move open tickets:', async () => {
    await supabase
      .from('saved_orders')
      .update({ location_id: to, updated_at: new Date().toISOString() })
      .eq('location_id', from)
      .in('status', OPEN)
      .throwOnError()
  })
