import { filterOutPendingCompletionTickets } from '@/services/domain/ticket-service/completion-pending'
import {
  filterOf,
  sortTicketsByCreatedAtDesc,
  ticketMatchesQueryKey,
} from '@/services/domain/ticket-service/list-keys'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Ticket } from '@/types/ticket'

const { tickets, tables } = queryKeys

/** The screens show the ticket as paid at once, whatever the backend still says. Nothing is fetched. */
export function showTicketCompleted(id: string, completedBy: string | null): void {
  const now = new Date().toISOString()
  const patch = {
    status: 'completed',
    completed_by: completedBy,
    completed_at: now,
    updated_at: now,
    sync_status: 'pending' as const,
  }
  // A read under way would bring the open ticket back.
  void queryClient.cancelQueries({ queryKey: tickets.lists(), predicate: ({ state }) => !!state.data })
  const lists = queryClient
    .getQueriesData<Ticket[]>({ queryKey: tickets.lists() })
    .flatMap(([key, list]) => (Array.isArray(list) ? [{ key, list }] : []))
  const found = lists.flatMap(({ list }) => list).find((ticket) => ticket.id === id)
  const paid = found && { ...found, ...patch }

  for (const { key, list } of lists) {
    const others = list.filter((ticket) => ticket.id !== id)
    if (filterOf(key).status !== 'completed') {
      queryClient.setQueryData(key, filterOutPendingCompletionTickets(others))
    } else {
      const all = paid && ticketMatchesQueryKey(paid, key) ? [paid, ...others] : others
      queryClient.setQueryData(key, sortTicketsByCreatedAtDesc(all))
    }
  }
  queryClient.setQueryData<Ticket>(tickets.detail(id), (ticket) => ticket && { ...ticket, ...patch })
  void queryClient.invalidateQueries({ queryKey: tickets.all(), refetchType: 'none' })
}

/** A table is occupied as long as an open ticket names it. */
export const refreshTables = (): void => void queryClient.invalidateQueries({ queryKey: tables.all() })

/** Also the lists that are not on screen: opened later, they would first show the old tickets. */
export function refreshTickets(): void {
  void queryClient.invalidateQueries({ queryKey: tickets.all(), refetchType: 'all' })
  refreshTables()
}
