import type { QueryKey } from '@tanstack/react-query'

import { filterOf } from '@/services/domain/ticket-service/list-keys'
import { isVoidedStatus } from '@/services/domain/ticket-service/records'
import type { ListedTicket, TicketLineStatus, TicketStatus, TicketVoidDetails } from '@/types/ticket'

// What a cached list becomes by a change made on this device.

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
