import { ticketService } from '@/services/domain/ticket-service'
import { PATIENCE_MS } from '@/services/domain/ticket-service/patience'
import type { TicketWithItems } from '@/types/ticket'
import { withTimeLimit } from '@/utils/time'

/**
 * Reads a ticket that another register may have charged, billed or changed. Without an answer in time, this device's
 * copy is used. Null when there is none.
 */
export async function findTicketInTime(id: string): Promise<TicketWithItems | null> {
  const reading = ticketService.findLatestTicket(id).catch((error) => {
    console.warn('The ticket could not be read:', error)
    return null
  })
  return (await withTimeLimit(reading, PATIENCE_MS, () => null)) ?? ticketService.getOfflineTicketById(id)
}
