import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { forIdsInTurn, readAll } from '@/services/domain/shared/backend-reads'
import { anyContains, quoted } from '@/services/domain/shared/filter-values'
import { supabase } from '@/services/platform/supabase'
import type { Ticket, TicketWithItems } from '@/types/ticket'

import type { LocalFilter } from './local-tables'
import { isVoidedStatus, statusesOf, withLines } from './records'

/** Tickets with their names, in no order yet. The location is the filter's, else the current one. */
export function selectTickets(filter: LocalFilter, counting?: { count: 'exact'; head?: boolean }) {
  const { userId, status, assignedTo, createdBy, memberId, dateFrom, dateTo } = filter
  const locationId = filter.locationId || getCurrentLocationId()
  const text = filter.searchQuery?.trim()
  let query = supabase.from('tickets_with_team_info').select<'*', Ticket>('*', counting)
  if (userId) query = query.eq('user_id', userId)
  if (locationId) query = query.eq('location_id', locationId)
  // One value as itself: for a list of one the database sorts a location's whole history, 800 ms instead of one.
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

/** Newest first, to the end of the list. */
export const fetchTickets = (filter: LocalFilter): Promise<Ticket[]> =>
  readAll(() => selectTickets(filter).order('created_at', { ascending: false }))

const lineColumns = '*, pos_items(name, department_id, pos_departments(name)), pos_variations(name)'

/** One request for a hundred tickets. Throws rather than answer a ticket that lacks a line. */
export async function fetchLinesOf(tickets: readonly Ticket[]): Promise<TicketWithItems[]> {
  const chunks = await forIdsInTurn(
    tickets.map(({ id }) => id),
    (ids) =>
      readAll(() =>
        supabase.from('saved_order_items').select(lineColumns).in('saved_order_id', ids).order('line_no'),
      ),
  )
  const lines = chunks.flat().map(({ pos_items: item, pos_variations: variation, ...line }) => ({
    ...line,
    item_name: item?.name,
    variation_name: variation?.name,
    department_id: item?.department_id,
    department_name: item?.pos_departments?.name,
  }))
  return withLines(tickets, lines, 'Unknown Item')
}

export async function fetchTicketsById(ids: readonly string[]): Promise<TicketWithItems[]> {
  const chunks = await forIdsInTurn(ids, (some) =>
    readAll(() => supabase.from('tickets_with_team_info').select<'*', Ticket>('*').in('id', some)),
  )
  return fetchLinesOf(chunks.flat())
}

export const fetchTicket = async (id: string): Promise<TicketWithItems | null> =>
  (await fetchTicketsById([id]))[0] ?? null

/** With their lines, those that were opened since and are paid already, but for the ones that are known. */
export async function fetchPaidSince(
  since: number,
  locationId: string,
  isKnown: (id: string) => boolean,
): Promise<TicketWithItems[]> {
  const from = new Date(since).toISOString()
  const paid = await readAll(() =>
    supabase
      .from('saved_orders')
      .select('id')
      .eq('location_id', locationId)
      .eq('status', 'completed')
      .gte('created_at', from),
  )
  return fetchTicketsById(paid.map(({ id }) => id).filter((id) => !isKnown(id)))
}
