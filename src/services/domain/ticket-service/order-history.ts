import { startOfDay } from 'date-fns/startOfDay'

import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { amountDueOf } from '@/services/domain/cart/ticket-total'
import { readTaxCopies } from '@/services/domain/tax-service'
import type { Ticket, TicketLine, TicketWithItems } from '@/types/ticket'

import { fetchTicket, fetchTickets, fetchTicketsById, selectTickets } from './backend-reads'
import { fetchTicketsCacheFirst } from './lists'
import type { LocalFilter } from './local-tables'
import { logged } from './logged'
import { getOfflineTicketById } from './offline-reads'

// All orders that a location ever had, a few days at a time

const ORDERS_A_PAGE = 50

interface OrderFilter extends LocalFilter {
  userId: string
}

export interface OrderPage {
  orders: Ticket[]
  /** Read offline: all orders on this device, in one page. */
  isFromDevice?: boolean
  /** Where the next page begins, if there may be one. */
  before?: string
}

/** With the amounts to be charged: after a merge or split, the stored total lacks the additive taxes. */
async function withAmountsDue(orders: Ticket[], readLines: () => Promise<TicketWithItems[]>) {
  const [taxes, links] = await readTaxCopies()
  if (!taxes.some((tax) => tax.collection_method === 'additive')) return orders
  const rules = taxRulesOf(taxes, links)
  return Promise.all(
    (await readLines()).map(async (order) => ({ ...order, total_amount: await amountDueOf(order, rules) })),
  )
}

/** Whole days, so that the sum of a day is right from the start. */
async function fetchDays(filter: OrderFilter, before?: string): Promise<OrderPage> {
  const matching = before ? selectTickets(filter).lt('created_at', before) : selectTickets(filter)
  const { data: newest } = await matching
    .order('created_at', { ascending: false })
    .order('id')
    .limit(ORDERS_A_PAGE)
    .throwOnError()
  const oldest = newest.at(-1)
  if (!oldest || newest.length < ORDERS_A_PAGE) return { orders: newest }
  const midnight = startOfDay(oldest.created_at).toISOString()
  const restOfDay = await fetchTickets({ ...filter, dateFrom: midnight, dateTo: oldest.created_at })
  const ids = new Set(newest.map(({ id }) => id))
  return { orders: [...newest, ...restOfDay.filter(({ id }) => !ids.has(id))], before: midnight }
}

/** Newest first. */
export const readOrderPage = logged(
  '[fetchSavedOrders] Error:',
  async (filter: OrderFilter, isOnline: boolean, before?: string): Promise<OrderPage> => {
    const isOpen = filter.status === 'active'
    if (!isOnline) {
      const onDevice = await fetchTicketsCacheFirst(filter.userId, filter, false)
      const orders = isOpen ? await withAmountsDue(onDevice, async () => onDevice) : onDevice
      return { orders, isFromDevice: true }
    }
    const page = await fetchDays(filter, before)
    if (!isOpen) return page
    const ids = page.orders.map(({ id }) => id)
    return { ...page, orders: await withAmountsDue(page.orders, () => fetchTicketsById(ids)) }
  },
)

export const readOrderLines = logged(
  '[OrderDetailsModal] Error fetching order items:',
  async (order: Ticket, isOnline: boolean): Promise<TicketLine[]> => {
    const found = await (isOnline ? fetchTicket : getOfflineTicketById)(order.id)
    if (!found) throw new Error('This order is not stored on this device')
    return found.items
  },
)
