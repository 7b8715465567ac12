import { startOfDay } from 'date-fns/startOfDay'
import { subDays } from 'date-fns/subDays'

import type { Ticket, TicketLine, TicketWithItems } from '@/types/ticket'

// Which tickets the board shows, and on which page

const DAY_MS = 86_400_000
const TICKETS_PAGE_SIZE = 12
const DAYS_BACK = { today: 0, yesterday: 1, weekly: 6, monthly: 29 }

export type TicketPeriod = keyof typeof DAYS_BACK

export function getPeriodRange(period: TicketPeriod, now: number) {
  const midnight = startOfDay(now)
  const end = period === 'yesterday' ? midnight : new Date(midnight.getTime() + DAY_MS)
  return { dateFrom: subDays(midnight, DAYS_BACK[period]).toISOString(), dateTo: end.toISOString() }
}

/**
 * An open ticket is today's until it is closed, whenever it was opened: guests stay past midnight. Null for all of them.
 */
export const getOpenRange = (period: TicketPeriod, now: number) =>
  period === 'yesterday' ? getPeriodRange(period, now) : null

export interface Viewer {
  ownerId?: string
  memberId?: string
  seesAll: boolean
}

export function canAccessTicket(ticket: Ticket, { ownerId, memberId, seesAll }: Viewer): boolean {
  if (!ticket.id) return false
  if (seesAll) return ticket.user_id === ownerId
  return Boolean(memberId) && (ticket.created_by === memberId || ticket.assigned_to === memberId)
}

/** Without departments, all lines. */
export const listLinesOf = (lines: TicketLine[], departmentIds: readonly string[]): TicketLine[] =>
  departmentIds.length === 0 ? lines : lines.filter((line) => departmentIds.includes(line.departmentId ?? ''))

/** Newest first. */
export const listVisibleTickets = (
  tickets: readonly TicketWithItems[],
  viewer: Viewer,
  departmentIds: readonly string[],
  createdBy: string | null,
): TicketWithItems[] =>
  tickets
    .filter((ticket) => canAccessTicket(ticket, viewer))
    .filter(({ items }) => departmentIds.length === 0 || listLinesOf(items, departmentIds).length > 0)
    .filter((ticket) => !createdBy || ticket.created_by === createdBy)
    .sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))

export const canRestructure = ({ status, ticket_source }: Ticket): boolean =>
  status === 'active' && ticket_source !== 'online'

export const listMergeCandidates = (target: Ticket, tickets: readonly TicketWithItems[], viewer: Viewer) =>
  tickets.filter(
    (ticket) =>
      ticket.id !== target.id &&
      canRestructure(ticket) &&
      (!ticket.location_id || !target.location_id || ticket.location_id === target.location_id) &&
      canAccessTicket(ticket, viewer),
  )

/** A page beyond the end is the last one. */
export function getPage<Entry>(entries: readonly Entry[], wanted: number) {
  const totalPages = Math.max(1, Math.ceil(entries.length / TICKETS_PAGE_SIZE))
  const currentPage = Math.min(Math.max(1, wanted), totalPages)
  const end = currentPage * TICKETS_PAGE_SIZE
  return { totalPages, currentPage, entries: entries.slice(end - TICKETS_PAGE_SIZE, end) }
}
