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

/** Null for a ticket that can still be charged. */
export function findClosureNotice(status: string): { title: string; message: string } | null {
  if (status === 'completed')
    return { title: 'Already completed', message: 'This ticket has already been charged.' }
  return ticketService.isVoidedStatus(status)
    ? { title: 'Ticket voided', message: 'This ticket has been voided.' }
    : null
}

/** Answers whether the ticket is paid or voided, and tells the cashier so. */
export function refuseIfClosed({ status }: TicketWithItems): boolean {
  const notice = findClosureNotice(status)
  if (notice) showAlert(notice.title, notice.message)
  return notice !== null
}
