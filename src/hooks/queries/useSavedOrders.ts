import { skipToken, useQuery } from '@tanstack/react-query'

import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { amountDueOf } from '@/services/domain/cart/ticket-total'
import { getTaxes, getTaxItems } from '@/services/domain/tax-service'
import { fetchLinesOf, fetchTickets } from '@/services/domain/ticket-service/backend-reads'
import type { LocalFilter } from '@/services/domain/ticket-service/local-tables'
import { logged } from '@/services/domain/ticket-service/logged'
import { queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Ticket, TicketStatus } from '@/types/ticket'

import { useCatalogScope } from './catalog-list'

// Tickets as the backend has them: without this device's unsent changes, and not live.

/** With what they will be charged: a merge or split stores a total without its additive taxes. */
async function withAmountsDue(orders: Ticket[]): Promise<Ticket[]> {
  const [taxes, links] = await Promise.all([getTaxes(), getTaxItems()])
  if (!taxes.some((tax) => tax.collection_method === 'additive')) return orders
  const rules = taxRulesOf(taxes, links)
  const withLines = await fetchLinesOf(orders)
  return Promise.all(
    withLines.map(async (order) => ({ ...order, total_amount: await amountDueOf(order, rules) })),
  )
}

const fetchSavedOrders = logged('[fetchSavedOrders] Error:', async (filter: LocalFilter) => {
  const orders = await fetchTickets(filter)
  return filter.status === 'active' ? withAmountsDue(orders) : orders
})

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
