import { ticketService } from '@/services/domain/ticket-service'
import { followChanges } from '@/services/platform/change-feed'
import type { Ticket, TicketLine } from '@/types/ticket'

export interface TicketState extends Pick<Ticket, 'status' | 'void_reason_code'> {
  total: number
  /** Missing at first: the feed brings only the ticket's own row, and the lines are read after it. */
  lines?: TicketLine[]
}

const stateOf = ({ status, void_reason_code, total_amount }: Ticket): TicketState => ({
  status,
  void_reason_code,
  total: Number(total_amount),
})

/** Tells the state of one ticket as soon as it may have changed. Returns the function that stops this. */
export const followTicketStatus = (id: string, onState: (state: TicketState) => void) =>
  followChanges({
    name: `pos-ticket-status-${id}`,
    tables: [
      { table: 'saved_orders', event: 'UPDATE', filter: `id=eq.${id}` },
      { table: 'saved_order_items', filter: `saved_order_id=eq.${id}` },
    ],
    collectMs: 0,
    async onBurst({ changes }) {
      const row = changes.filter(({ table }) => table === 'saved_orders').at(-1)?.new
      if (row && 'status' in row) onState(stateOf(row as unknown as Ticket))
      const ticket = await ticketService.findLatestTicket(id)
      if (ticket) onState({ ...stateOf(ticket), lines: ticket.items })
    },
  })
