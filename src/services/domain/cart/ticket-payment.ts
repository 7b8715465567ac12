import { completePaidTicket } from '@/services/domain/ticket-service/completion'
import {
  clearTicketCompletionPending,
  isTicketCompletionPending,
  markTicketCompletionPending,
} from '@/services/domain/ticket-service/completion-pending'
import { useTeamStore } from '@/store/useTeamStore'

import { refreshTables, refreshTickets, showTicketCompleted } from './ticket-caches'

// A ticket's lines carry its id through every way of paying, split payments too. So recording the sale closes the
// ticket in the same transaction, whatever is in the cart by then.

export const findTicketIdOf = (lines: readonly { ticketId?: string }[] = []): string | null =>
  lines.find((line) => line.ticketId)?.ticketId ?? null

export const operatorId = (): string | null => useTeamStore.getState().currentTeamMember?.id ?? null

/** While its payment is under way. It ends with `showTicketPaid` or `returnTicketToOpenList`. */
export function hideTicketFromOpenList(ticketId: string): void {
  markTicketCompletionPending(ticketId)
  showTicketCompleted(ticketId, operatorId())
}

/** Its payment was given up. Nothing happens to a ticket that is not hidden. */
export function returnTicketToOpenList(ticketId: string): void {
  if (!isTicketCompletionPending(ticketId)) return
  clearTicketCompletionPending(ticketId)
  refreshTickets()
}

/** Call this once the completion is saved on this device: that leaves the ticket out of the open lists from then on. */
export function showTicketPaid(ticketId: string): void {
  showTicketCompleted(ticketId, operatorId())
  clearTicketCompletionPending(ticketId)
  refreshTables()
}

/** For a payment that was recorded without its ticket. Safe to repeat; never throws, and waits for no backend. */
export async function completeTicketPayment(ticketId: string, paymentId: number): Promise<void> {
  try {
    await completePaidTicket({ ticketId, paymentId, completedBy: operatorId() })
    showTicketPaid(ticketId)
  } catch (error) {
    console.error('Error completing current ticket:', error)
  }
}
