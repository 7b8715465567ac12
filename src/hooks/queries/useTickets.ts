import { type Query, type QueryKey, skipToken, useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import { followTickets } from '@/services/app/feeds/tickets'
import { ticketService } from '@/services/domain/ticket-service'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentTeamMember } from '@/store/useTeamStore'
import type { ListedTicket, Ticket, TicketListFilter, TicketStatus, TicketWithItems } from '@/types/ticket'

import { useCatalogScope } from './catalog-list'
import type { DeviceList } from './tickets/device-lists'

const { tickets } = queryKeys

/**
 * Whose tickets are read, where, and whether the backend is asked. All members share a list: with one for each, the next
 * to enter a PIN would see old tickets, and the kitchen would be told of them again.
 */
function useTicketScope(chosenLocationId?: string | null) {
  const { userId, locationId } = useCatalogScope(chosenLocationId)
  const member = useCurrentTeamMember()
  const online = useIsOnline()
  return {
    ownerId: member?.business_owner_id ?? userId ?? null,
    locationId,
    online,
  }
}

/** For a refetch by hand, which runs a query that is not enabled too. */
function required(ownerId: string | null): string {
  if (!ownerId) throw new Error('Business owner not resolved')
  return ownerId
}

// Lists with their lines

/** Removes the lists that no screen shows. A screen would go on watching a removed list, which no refresh reaches. */
function invalidateTicketQueriesForModeSwitch() {
  const predicate = (query: Query) => query.getObserversCount() === 0
  for (const queryKey of [tickets.lists(), tickets.stats()])
    queryClient.removeQueries({ queryKey, predicate })
}

function useTicketList(
  queryKey: QueryKey,
  { ownerId, locationId, online }: ReturnType<typeof useTicketScope>,
  filter: TicketListFilter,
  isShown = true,
) {
  const read = (isOnline: boolean) =>
    ticketService.fetchTicketsCacheFirst(required(ownerId), { ...filter, locationId }, isOnline)
  const query = useQuery<TicketWithItems[]>({
    ...queryConfigs.dynamic,
    staleTime: 0,
    gcTime: 600_000,
    queryKey,
    queryFn: () => read(online),
    meta: { readFromDevice: () => read(false) } satisfies DeviceList,
    enabled: Boolean(ownerId) && isShown,
  })

  // An effect below the query's own: by then, this screen no longer watches the list of the previous mode.
  const isOnline = useIsOnline()
  const wasOnline = useRef(isOnline)
  useEffect(() => {
    if (wasOnline.current !== isOnline) invalidateTicketQueriesForModeSwitch()
    wasOnline.current = isOnline
  }, [isOnline])

  return query
}

type Range = Pick<TicketListFilter, 'dateFrom' | 'dateTo'> | null

function useStatusList(
  status: TicketStatus,
  range: Range | undefined,
  scope: ReturnType<typeof useTicketScope>,
  isShown: boolean,
) {
  const { ownerId, locationId, online } = scope
  const { dateFrom = null, dateTo = null } = range ?? {}
  // The list patches read the two bounds at these positions.
  const key = [...tickets.byStatus(status, locationId), dateFrom, dateTo, ownerId, online]
  return useTicketList(key, scope, { status, dateFrom, dateTo }, isShown)
}

/**
 * Follows what the other registers do. Offline it has all tickets on this device. It is only updated while it is shown,
 * since a month of a busy place takes a hundred requests.
 */
export function useTicketsByStatus(status: TicketStatus, range?: Range, isShown = true) {
  const scope = useTicketScope()
  const { ownerId, locationId } = scope

  useEffect(
    () => (ownerId ? followTickets(ownerId, status, locationId) : undefined),
    [ownerId, status, locationId],
  )

  return useStatusList(status, range, scope, isShown)
}

/** The tickets as this device has them, for a board that waits for the backend: over a slow line that takes seconds. */
export function useTicketsOnDevice(status: TicketStatus, range: Range, isWanted: boolean) {
  const scope = useTicketScope()
  return useStatusList(status, range, { ...scope, online: scope.online && !isWanted }, isWanted)
}

export function useTickets(filter: TicketListFilter = {}) {
  const scope = useTicketScope(filter.locationId)
  const { ownerId: userId, locationId, online } = scope
  return useTicketList(tickets.withTeamInfo({ ...filter, locationId, userId, online }), scope, filter)
}

// Lists without lines

/** The active tickets that the member created or that are assigned to them. */
export function useOpenOrdersForMember(memberId: string | null | undefined, enabled = true) {
  const { locationId } = useCatalogScope()
  return useQuery<ListedTicket[]>({
    ...queryConfigs.dynamic,
    queryKey: tickets.byAssignee(memberId || 'none', locationId),
    queryFn: () => ticketService.getTicketsForTeamMember(memberId ?? '', 'active', locationId),
    enabled: enabled && Boolean(memberId),
  })
}

const NO_TICKETS: Ticket[] = []

export function useSearchTickets(text: string, filter: Omit<TicketListFilter, 'searchQuery'> = {}) {
  const { ownerId, locationId } = useTicketScope()
  const isSearch = Boolean(ownerId && text.trim())
  const within = { ...filter, locationId: filter.locationId ?? locationId }
  return useQuery({
    ...queryConfigs.dynamic,
    queryKey: [...tickets.search(text, locationId), ownerId],
    queryFn: async () =>
      isSearch ? ticketService.searchTickets(required(ownerId), text, within) : NO_TICKETS,
    enabled: isSearch,
    placeholderData: isSearch ? undefined : NO_TICKETS,
  })
}

// One ticket, counts, and who may take tickets

/** The latest state of a ticket that has just left its list: another register may have merged or voided it. */
export const useUnlistedTicket = (ticketId: string | null) =>
  useQuery({
    ...queryConfigs.dynamic,
    staleTime: 0,
    queryKey: [...tickets.detail(ticketId ?? ''), 'latest'],
    queryFn: ticketId ? () => ticketService.findLatestTicket(ticketId) : skipToken,
  })

export const useTicket = (ticketId: string | null | undefined) =>
  useQuery({
    ...queryConfigs.dynamic,
    queryKey: tickets.detail(ticketId ?? ''),
    queryFn: async () => (ticketId ? ticketService.findTicket(ticketId) : null),
    enabled: Boolean(ticketId),
  })

export const useTicketAssignments = (ticketId: string | null | undefined) =>
  useQuery({
    ...queryConfigs.dynamic,
    queryKey: tickets.assignments(ticketId ?? ''),
    queryFn: ticketId ? () => ticketService.getTicketAssignments(ticketId) : skipToken,
  })

export function useTicketStats() {
  const { ownerId, locationId, online } = useTicketScope()
  return useQuery({
    ...queryConfigs.dynamic,
    queryKey: [...tickets.stats(locationId), ownerId, online],
    queryFn: () => ticketService.getTicketStats(required(ownerId), locationId),
    enabled: Boolean(ownerId),
  })
}
