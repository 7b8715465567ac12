import type { QueryKey } from '@tanstack/react-query'

import type { ListedTicket } from '@/types/ticket'

// The key of a cached list tells which tickets belong in it

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)

export function filterOf(key: QueryKey) {
  const records = key.filter(
    (part): part is Record<string, unknown> =>
      typeof part === 'object' && part !== null && !Array.isArray(part),
  )
  const filter: Record<string, unknown> = Object.assign({}, ...records)
  return {
    status: records.map((record) => textOf(record.status)).find(Boolean),
    locationId: textOf(filter.locationId),
    search: (textOf(filter.search) ?? textOf(filter.searchQuery))?.trim().toLowerCase(),
    dateFrom: textOf(filter.dateFrom) ?? textOf(key[3]),
    dateTo: textOf(filter.dateTo) ?? textOf(key[4]),
  }
}

const timeOf = (ticket: ListedTicket) => Date.parse(ticket.created_at ?? '') || 0

const searchedTextsOf = ({ items = [], ...ticket }: ListedTicket) => [
  ticket.ticket_name,
  ticket.customer_name,
  ticket.notes,
  ticket.created_by_name,
  ...items.flatMap((line) => [line.item_name, line.variation_name]),
]

export function ticketMatchesQueryKey(ticket: ListedTicket, key: QueryKey): boolean {
  const { status, locationId, search, dateFrom, dateTo } = filterOf(key)
  if (status && ticket.status !== status) return false
  if (locationId && ticket.location_id !== locationId) return false
  // The key of a search has the owner's id in place of a date. That compares as NaN, and excludes nothing.
  if (timeOf(ticket) < Date.parse(dateFrom ?? '') || timeOf(ticket) >= Date.parse(dateTo ?? '')) return false
  return !search || searchedTextsOf(ticket).some((text) => text?.toLowerCase().includes(search))
}

export const sortTicketsByCreatedAtDesc = (list: ListedTicket[]) =>
  [...list].sort((a, b) => timeOf(b) - timeOf(a))
