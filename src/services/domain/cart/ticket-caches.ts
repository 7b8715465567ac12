import { filterOutPendingCompletionTickets } from '@/services/domain/ticket-service/completion-pending'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Ticket } from '@/types/ticket'

const { tickets, tables } = queryKeys

type ListFilter = Partial<Record<'status' | 'locationId' | 'dateFrom' | 'dateTo', string>>

function filterOf(key: readonly unknown[]): ListFilter {
  const [dateFrom, dateTo] = key.slice(3, 5).map((part) => (typeof part === 'string' ? part : undefined))
  return Object.assign({ dateFrom, dateTo }, ...key.filter((part) => typeof part === 'object'))
}

const timeOf = (time?: string | null) => Date.parse(time ?? '') || 0

const passes = ({ location_id, created_at }: Ticket, { locationId, dateFrom, dateTo }: ListFilter) =>
  (!locationId || location_id === locationId) &&
  (!dateFrom || timeOf(created_at) >= timeOf(dateFrom)) &&
  (!dateTo || timeOf(created_at) < timeOf(dateTo))

/** The screens show the ticket as paid at once, whatever the backend still says. Nothing is fetched. */
export function showTicketCompleted(id: string, completedBy: string | null): void {
  const now = new Date().toISOString()
  const patch = {
    ...{ status: 'completed', completed_by: completedBy, completed_at: now, updated_at: now },
    sync_status: 'pending' as const,
  }
  // The answer of a read that is under way would bring it back.
  void queryClient.cancelQueries({ queryKey: tickets.lists(), predicate: ({ state }) => !!state.data })
  const lists = queryClient
    .getQueriesData<Ticket[]>({ queryKey: tickets.lists() })
    .flatMap(([key, list]) => (Array.isArray(list) ? [{ key, list }] : []))
  const found = lists.flatMap(({ list }) => list).find((ticket) => ticket.id === id)

  for (const { key, list } of lists) {
    const filter = filterOf(key)
    const others = list.filter((ticket) => ticket.id !== id)
    if (filter.status !== 'completed') {
      queryClient.setQueryData(key, filterOutPendingCompletionTickets(others))
    } else {
      const all = found && passes(found, filter) ? [{ ...found, ...patch }, ...others] : others
      const newestFirst = all.sort((a, b) => timeOf(b.created_at) - timeOf(a.created_at))
      queryClient.setQueryData(key, newestFirst)
    }
  }
  queryClient.setQueryData<Ticket>(tickets.detail(id), (ticket) => ticket && { ...ticket, ...patch })
  void queryClient.invalidateQueries({ queryKey: tickets.all(), refetchType: 'none' })
}

/** A table is occupied as long as an open ticket names it. */
export const refreshTables = (): void => void queryClient.invalidateQueries({ queryKey: tables.all() })

/** Also the lists that are not on screen: they would show what they hold until their read has ended. */
export function refreshTickets(): void {
  void queryClient.invalidateQueries({ queryKey: tickets.all(), refetchType: 'all' })
  refreshTables()
}
