import { patchCachedCopies } from '@/hooks/queries/tickets/cache'
import { useTicketStore } from '@/store/useTicketStore'
import type { ListedTicket, TicketWithItems } from '@/types/ticket'

const store = useTicketStore.getState

export const showDetail = (ticket: TicketWithItems): void => store().setTicketDetailVisible(true, ticket)

/** With an id, only that ticket's: a slow action must not close the next one. */
export function hideDetail(ticketId?: string): void {
  if (!ticketId || store().selectedTicketForDetail?.id === ticketId) store().setTicketDetailVisible(false)
}

/** Changes the ticket wherever it is shown, until the lists are read again. */
export function patchShownTicket(
  id: string,
  changes: (ticket: ListedTicket) => Partial<TicketWithItems>,
): void {
  patchCachedCopies(id, (ticket) => ({ ...ticket, ...changes(ticket) }))
  const { selectedTicketForDetail: selected, ticketDetailVisible, setTicketDetailVisible } = store()
  if (selected?.id === id) setTicketDetailVisible(ticketDetailVisible, { ...selected, ...changes(selected) })
}
