import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { forIdsInTurn, readAll } from '@/services/domain/shared/backend-reads'
import { anyContains, quoted } from '@/services/domain/shared/filter-values'
import {
  departmentColumns,
  departmentOf,
  type WithDepartments,
} from '@/services/domain/shared/item-department'
import { supabase } from '@/services/platform/supabase'
import type { Ticket, TicketLineInput, TicketWithItems } from '@/types/ticket'

import type { LocalFilter } from './local-tables'
import { isVoidedStatus, statusesOf, withLines } from './records'

interface Selection {
  columns?: string
  count?: 'exact'
  head?: boolean
}

const ticketsWithNames = <Row = Ticket>({ columns = '*', ...counting }: Selection = {}) =>
  supabase.from('tickets_with_team_info').select<string, Row>(columns, counting)

/** In no order yet. The location is the filter's, else the current one. */
export function selectTickets<Row = Ticket>(filter: LocalFilter, selection?: Selection) {
  const { userId, status, assignedTo, createdBy, memberId, dateFrom, dateTo } = filter
  const locationId = filter.locationId || getCurrentLocationId()
  const text = filter.searchQuery?.trim()
  let query = ticketsWithNames<Row>(selection)
  if (userId) query = query.eq('user_id', userId)
  if (locationId) query = query.eq('location_id', locationId)
  // `eq` for a single status: with `in`, the database sorts the location's whole history, 800 ms instead of one.
  if (isVoidedStatus(status)) query = query.in('status', statusesOf('voided'))
  else if (status) query = query.eq('status', status)
  if (assignedTo) query = query.eq('assigned_to', assignedTo)
  if (createdBy) query = query.eq('created_by', createdBy)
  if (memberId) {
    const member = quoted(memberId)
    query = query.or(`assigned_to.eq.${member},and(assigned_to.is.null,created_by.eq.${member})`)
  }
  if (dateFrom) query = query.gte('created_at', dateFrom)
  if (dateTo) query = query.lte('created_at', dateTo)
  if (text) query = query.or(anyContains(['ticket_name', 'notes', 'customer_name'], text))
  return query
}

/** All pages, newest first. */
export const fetchTickets = (filter: LocalFilter): Promise<Ticket[]> =>
  readAll(() => selectTickets(filter).order('created_at', { ascending: false }))

/**
 * Tickets and lines come in one answer. With two requests, a line that is moved between them would be on two tickets,
 * or on none. The backend answers at most a thousand lines of a ticket: more than any has.
 */
const columns = `*, lines:saved_order_items(*, pos_items(name, ${departmentColumns}), pos_variations(name))`

interface FetchedTicket extends Ticket {
  lines: (TicketLineInput & {
    id: string
    saved_order_id: string
    pos_items: (WithDepartments & { name: string }) | null
    pos_variations: { name: string } | null
  })[]
}

function toTicketsWithItems(fetched: readonly FetchedTicket[]): TicketWithItems[] {
  const lines = fetched.flatMap((ticket) => ticket.lines)
  const named = lines.map(({ pos_items: item, pos_variations: variation, ...line }) => {
    const department = item && departmentOf(item)
    return {
      ...line,
      item_name: item?.name,
      variation_name: variation?.name,
      department_id: department?.id,
      department_name: department?.name,
    }
  })
  const tickets = fetched.map(({ lines: _, ...ticket }) => ticket)
  return withLines(tickets, named, 'Unknown Item')
}

/** As `fetchTickets`. */
export const fetchTicketsWithItems = async (filter: LocalFilter): Promise<TicketWithItems[]> =>
  toTicketsWithItems(
    await readAll(() =>
      selectTickets<FetchedTicket>(filter, { columns })
        .order('created_at', { ascending: false })
        .order('line_no', { referencedTable: 'lines' }),
    ),
  )

/** In the order of the ids. */
export async function fetchTicketsById(ids: readonly string[]): Promise<TicketWithItems[]> {
  const chunks = await forIdsInTurn(ids, (some) =>
    readAll(() =>
      ticketsWithNames<FetchedTicket>({ columns })
        .in('id', some)
        .order('line_no', { referencedTable: 'lines' }),
    ),
  )
  const tickets = new Map(toTicketsWithItems(chunks.flat()).map((ticket) => [ticket.id, ticket]))
  return ids.flatMap((id) => tickets.get(id) ?? [])
}

export const fetchTicket = async (id: string): Promise<TicketWithItems | null> =>
  (await fetchTicketsById([id]))[0] ?? null
