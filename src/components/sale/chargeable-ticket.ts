import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import type { TicketWithItems } from '@/types/ticket'
import { withTimeLimit } from '@/utils/time'

/** A guest is waiting: after this, what the register knows is taken. */
const PATIENCE_MS = 2000

/** Another register may have charged it, or added a round. Null when there is no answer in time. */
export function findTicketBeforePayment(id: string): Promise<TicketWithItems | null> {
  const reading = ticketService.findLatestTicket(id).catch((error) => {
    console.warn('The ticket could not be read before its payment:', error)
    return null
  })
  return withTimeLimit(reading, PATIENCE_MS, () => null)
}

/** Answers whether the ticket is paid or voided, and tells the cashier so. */
export function refuseIfClosed({ status }: TicketWithItems): boolean {
  if (status === 'completed') showAlert('Already completed', 'This ticket has already been charged.')
  else if (ticketService.isVoidedStatus(status)) showAlert('Ticket voided', 'This ticket has been voided.')
  else return false
  return true
}
