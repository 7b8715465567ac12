import { skipToken, useQuery } from '@tanstack/react-query'

import { fetchLinesOf, fetchTickets } from '@/services/domain/ticket-service/backend-reads'
import { logged } from '@/services/domain/ticket-service/logged'
import { queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Ticket, TicketStatus } from '@/types/ticket'

import { useCatalogScope } from './catalog-list'

// Tickets as the backend has them: without this device's unsent changes, and not live.

const fetchSavedOrders = logged('[fetchSavedOrders] Error:', fetchTickets)

const fetchOrderItems = logged('[OrderDetailsModal] Error fetching order items:', async (order: Ticket) =>
  (await fetchLinesOf([order])).flatMap(({ items }) => items),
)

/** Those of the current location, newest first. */
export function useSavedOrders(status: TicketStatus) {
  const { userId, locationId } = useCatalogScope()
  return useQuery({
    ...queryConfigs.dynamic,
    staleTime: 0,
    queryKey: queryKeys.savedOrders.list({ userId, locationId, status }),
    queryFn: userId ? () => fetchSavedOrders({ userId, locationId, status }) : skipToken,
  })
}

export const useSavedOrderItems = (order: Ticket) =>
  useQuery({
    ...queryConfigs.dynamic,
    queryKey: queryKeys.savedOrders.detail(order.id),
    queryFn: () => fetchOrderItems(order),
  })
