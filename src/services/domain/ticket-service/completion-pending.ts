// Tickets whose payment is under way. The backend still lists them as open, and a refetch must not bring them back.

type TicketId = string | null | undefined

const pending = new Set<string>()

export function markTicketCompletionPending(ticketId: TicketId): void {
  if (ticketId) pending.add(ticketId)
}

export function clearTicketCompletionPending(ticketId: TicketId): void {
  if (ticketId) pending.delete(ticketId)
}

export const isTicketCompletionPending = (ticketId: TicketId): boolean => !!ticketId && pending.has(ticketId)

/** While no payment is under way the answer is the list itself, so that nothing redraws. */
export function filterOutPendingCompletionTickets<List extends readonly { id: string }[] | null | undefined>(
  tickets: List,
): List {
  if (pending.size === 0 || !Array.isArray(tickets)) return tickets
  return tickets.filter(({ id }) => !pending.has(id)) as unknown as List
}
