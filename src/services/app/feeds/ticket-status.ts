import { ticketService } from '@/services/domain/ticket-service'
import { followChanges } from '@/services/platform/change-feed'

export interface TicketState {
  status: string
  total: number
}

/** Tells the status and total of one ticket as soon as they may have changed. Gives the function that ends this. */
export const followTicketStatus = (id: string, onState: (state: TicketState) => void) =>
  followChanges({
    name: `pos-ticket-status-${id}`,
    tables: [{ table: 'saved_orders', event: 'UPDATE', filter: `id=eq.${id}` }],
    collectMs: 0,
    async onBurst({ changes }) {
      // Without a change, the feed has only just become live.
      const ticket = changes.at(-1)?.new ?? (await ticketService.findLatestTicket(id))
      if (ticket && 'status' in ticket && 'total_amount' in ticket)
        onState({ status: String(ticket.status), total: Number(ticket.total_amount) })
    },
  })
