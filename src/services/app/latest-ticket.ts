import { ticketService } from '@/services/domain/ticket-service'
import type { TicketWithItems } from '@/types/ticket'
import { withTimeLimit } from '@/utils/time'

/** A guest is waiting: after this, what the register knows is taken. */
const PATIENCE_MS = 2000

/** Another register may have charged it, billed it, or added a round. Null when there is no answer in time. */
export function findTicketInTime(id: string): Promise<TicketWithItems | null> {
  const reading = ticketService.findLatestTicket(id).catch((error) => {
    console.warn('The ticket could not be read:', error)
    return null
  })
  return withTimeLimit(reading, PATIENCE_MS, () => null)
}
