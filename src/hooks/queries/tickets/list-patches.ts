import type { QueryKey } from '@tanstack/react-query'

import { isVoidedStatus } from '@/services/domain/ticket-service/records'
import type { Ticket, TicketLine, TicketLineStatus, TicketStatus, TicketVoidDetails } from '@/types/ticket'

// What a cached list becomes by a change made on this device. Its key tells which tickets belong in it.

/** The lists of a member and of a search come without lines. */
export type ListedTicket = Ticket & { items?: TicketLine[]; itemCount?: number }

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)

function filterOf(key: QueryKey) {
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
  ...[ticket.ticket_name, ticket.customer_name, ticket.notes, ticket.created_by_name],
  ...items.flatMap((line) => [line.item_name, line.variation_name]),
]

export function ticketMatchesQueryKey(ticket: ListedTicket, key: QueryKey): boolean {
  const { status, locationId, search, dateFrom, dateTo } = filterOf(key)
  if (status && ticket.status !== status) return false
  if (locationId && ticket.location_id !== locationId) return false
  // A search list has its owner's id in the place of a bound: what is no time excludes nothing.
  if (timeOf(ticket) < Date.parse(dateFrom ?? '') || timeOf(ticket) >= Date.parse(dateTo ?? '')) return false
  return !search || searchedTextsOf(ticket).some((text) => text?.toLowerCase().includes(search))
}

const sortTicketsByCreatedAtDesc = (list: ListedTicket[]) => [...list].sort((a, b) => timeOf(b) - timeOf(a))

const without = (list: ListedTicket[], id: string) => list.filter((entry) => entry.id !== id)

export function upsertTicketInList(
  list: ListedTicket[],
  key: QueryKey,
  ticket: ListedTicket,
): ListedTicket[] {
  if (!ticketMatchesQueryKey(ticket, key)) return without(list, ticket.id)
  return list.some(({ id }) => id === ticket.id)
    ? updateTicketInList(list, key, ticket.id, (entry) => ({ ...entry, ...ticket }))
    : sortTicketsByCreatedAtDesc([ticket, ...list])
}

/** Never adds the ticket to a list that lacks it. */
export function updateTicketInList(
  list: ListedTicket[],
  key: QueryKey,
  id: string,
  update: (entry: ListedTicket) => ListedTicket,
): ListedTicket[] {
  if (!list.some((entry) => entry.id === id)) return list
  const updated = list.map((entry) => (entry.id === id ? update(entry) : entry))
  return sortTicketsByCreatedAtDesc(
    updated.filter((entry) => entry.id !== id || ticketMatchesQueryKey(entry, key)),
  )
}

// Status

export function statusFieldsOf(status: TicketStatus, now: string, reason: TicketVoidDetails = {}) {
  const voiding = isVoidedStatus(status) &&
    reason.voidReasonCode && {
      void_reason_code: reason.voidReasonCode,
      void_reason_note: reason.voidReasonNote || null,
      voided_by: reason.voidedBy || null,
      voided_at: now,
    }
  return { status, completed_at: status === 'completed' ? now : null, ...voiding }
}

/** A voided ticket leaves every list, even one of voided tickets. */
export function updateStatusInList(
  list: ListedTicket[],
  key: QueryKey,
  ids: readonly string[],
  fields: ReturnType<typeof statusFieldsOf>,
): ListedTicket[] {
  const { status = fields.status } = filterOf(key)
  return isVoidedStatus(fields.status) || status !== fields.status
    ? list.filter(({ id }) => !ids.includes(id))
    : list.map((entry) => (ids.includes(entry.id) ? { ...entry, ...fields } : entry))
}

export function withLineStatus(ticket: ListedTicket, lineId: string, status: TicketLineStatus): ListedTicket {
  if (!ticket.items?.some(({ id }) => id === lineId)) return ticket
  return { ...ticket, items: ticket.items.map((line) => (line.id === lineId ? { ...line, status } : line)) }
}
