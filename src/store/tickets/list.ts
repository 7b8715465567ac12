/*
 * Reads and changes the loaded tickets. Changes go through `indexed`, which writes the list and
 * the map together from the same objects, so a lookup by id and a walk through the list agree. The
 * reads call `get` each time and so see the current state, not the one from when the actions were
 * created.
 */
import type { TeamMember } from '@/types/team'
import type { TicketLine, TicketStatus, TicketWithItems } from '@/types/ticket'

import type { SetTicketState, TicketFilters, TicketState } from './state'

/**
 * A filter that is missing or empty lets every ticket pass, and those that are set must all match.
 * Dates are compared as text with both ends included, so the bounds need the same ISO form as
 * `created_at`.
 */
function matches(ticket: TicketWithItems, filters: TicketFilters): boolean {
  const { status, assignedTo, createdBy, dateFrom, dateTo } = filters
  const search = filters.searchQuery?.toLowerCase()
  // One of these texts is enough for the search, and a null text simply does not match.
  const texts = [ticket.ticket_name, ticket.notes, ticket.customer_name]
  return (
    (!status || ticket.status === status) &&
    (!assignedTo || ticket.assigned_to === assignedTo) &&
    (!createdBy || ticket.created_by === createdBy) &&
    (!search || texts.some((text) => text?.toLowerCase().includes(search))) &&
    (!dateFrom || ticket.created_at >= dateFrom) &&
    (!dateTo || ticket.created_at <= dateTo)
  )
}

/**
 * The map is built anew and not changed in place, so whoever holds an earlier state keeps its
 * values.
 */
const indexed = (tickets: TicketWithItems[]) => ({
  tickets,
  ticketsById: new Map(tickets.map((ticket) => [ticket.id, ticket])),
})

export function listActions(set: SetTicketState, get: () => TicketState) {
  const getTicketById = (id: string) => get().ticketsById.get(id)
  const getTicketsByStatus = (status: TicketStatus) =>
    get().tickets.filter((ticket) => ticket.status === status)

  function updateTicket(id: string, changes: Partial<TicketWithItems>) {
    // Returning before `set` leaves the state object itself untouched for an unknown id.
    if (!getTicketById(id)) return
    set(indexed(get().tickets.map((ticket) => (ticket.id === id ? { ...ticket, ...changes } : ticket))))
  }

  return {
    setTickets: (tickets: TicketWithItems[]) => set({ ...indexed(tickets), lastFetchTime: Date.now() }),
    addTicket: (ticket: TicketWithItems) =>
      set(indexed([ticket, ...get().tickets.filter(({ id }) => id !== ticket.id)])),
    updateTicket,
    removeTicket: (id: string) => set(indexed(get().tickets.filter((ticket) => ticket.id !== id))),
    // For an unknown ticket `items` is undefined here, but `updateTicket` returns before it could
    // be merged.
    updateTicketItem: (ticketId: string, itemId: string, changes: Partial<TicketLine>) =>
      updateTicket(ticketId, {
        items: getTicketById(ticketId)?.items.map((line) =>
          line.id === itemId ? { ...line, ...changes } : line,
        ),
      }),
    setTeamMembers: (teamMembers: TeamMember[]) => set({ teamMembers }),
    setError: (error: string | null) => set({ error }),
    setLastFetchTime: (lastFetchTime: number | null) => set({ lastFetchTime }),

    getTicketById,
    getTicketsByStatus,
    // A removed ticket's id may still be selected; the empty array makes `flatMap` skip it. The
    // order is that of the selection.
    getSelectedTickets: () => [...get().selectedTicketIds].flatMap((id) => getTicketById(id) ?? []),
    getFilteredTickets: () => get().tickets.filter((ticket) => matches(ticket, get().filters)),
    getOpenTicketsCount: () => getTicketsByStatus('active').length,
    getCompletedTicketsCount: () => getTicketsByStatus('completed').length,
  }
}
