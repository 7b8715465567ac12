import type { QueryKey } from '@tanstack/react-query'

import {
  filterOf,
  sortTicketsByCreatedAtDesc,
  ticketMatchesQueryKey,
} from '@/services/domain/ticket-service/list-keys'
import { isVoidedStatus } from '@/services/domain/ticket-service/records'
import type { ListedTicket, TicketLineStatus, TicketStatus, TicketVoidDetails } from '@/types/ticket'

// What a cached list becomes by a change made on this device.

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
