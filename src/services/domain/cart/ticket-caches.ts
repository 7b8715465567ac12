import { filterOutPendingCompletionTickets } from '@/services/domain/ticket-service/completion-pending'
import {
  filterOf,
  sortTicketsByCreatedAtDesc,
  ticketMatchesQueryKey,
} from '@/services/domain/ticket-service/list-keys'
import { getTablesWithStatus } from '@/services/domain/table-service/tables'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { TableWithStatus } from '@/types/table'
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

async function readTables() {
  const lists = queryClient.getQueriesData<TableWithStatus[]>({ queryKey: tables.withStatus() })
  for (const [key, list] of lists) {
    if (list) queryClient.setQueryData(key, await getTablesWithStatus(filterOf(key).locationId, false))
  }
}

/** A table is occupied as long as an open ticket names it. This device has both, so the backend is not asked. */
export const refreshTables = (): void =>
  void readTables().catch((error) => console.warn('[tables] They are shown as they were:', error))

/** Also the lists that are not on screen: opened later, they would first show the old tickets. */
export function refreshTickets(): void {
  void queryClient.invalidateQueries({ queryKey: tickets.all(), refetchType: 'all' })
  refreshTables()
}
