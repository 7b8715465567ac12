import { backendNow } from '@/services/platform/backend-clock'
import { randomUUID } from '@/services/platform/device/random'
import type { CartLineModifier } from '@/types/cart'
import type { Json } from '@/types/database'
import type {
  Ticket,
  TicketBundle,
  TicketLine,
  TicketLineInput,
  TicketLineRow,
  TicketSaveInput,
  TicketWithItems,
} from '@/types/ticket'
import { parseJsonList } from '@/utils/json'

import { formatTimeAgo } from './ticket-age'

// Status

export const isVoidedStatus = (status: string | null | undefined): boolean =>
  status === 'void' || status === 'voided'

/** Paid or voided: nothing is added to it any more. */
export const isClosedStatus = (status: string | null | undefined): boolean =>
  status === 'completed' || isVoidedStatus(status)

export const toStoredStatus = (status: string): string => (isVoidedStatus(status) ? 'voided' : status)

/** The stored values that a filter on this status selects. */
export const statusesOf = (status: string): string[] =>
  isVoidedStatus(status) ? ['void', 'voided'] : [status]

/** In the backend's own words. */
export const closedTicketError = (status: string, wanted: string): Error =>
  new Error(
    `Ticket is already ${toStoredStatus(status)} and cannot be ${isVoidedStatus(wanted) ? 'voided' : 'reopened'}`,
  )

/** Whether a ticket is assigned to the member, or was created by them and is assigned to nobody. */
export const isOrderOf =
  (memberId: string | null) =>
  ({ assigned_to, created_by }: Pick<Ticket, 'assigned_to' | 'created_by'>): boolean =>
    (assigned_to || created_by) === memberId

// Modifiers

export function serializeModifiers(value: unknown): string {
  if (typeof value === 'string') return value
  try {
    return JSON.stringify(value ?? []) ?? '[]'
  } catch {
    return '[]'
  }
}

export const parseModifiers = (value: unknown) =>
  (Array.isArray(value) ? value : parseJsonList(value)) as CartLineModifier[]

// What is stored

export const unitPriceOf = (line: TicketLineInput): number => Number(line.price_per_unit ?? line.price ?? 0)

export const lineTotalOf = (line: TicketLineInput): number => Number(line.total_price ?? line.totalPrice ?? 0)

/** Without the columns of bill prints: a save leaves them as they are. */
export function buildTicketPayload(input: TicketSaveInput) {
  const updated_at = input.updatedAt || backendNow().toISOString()
  return {
    id: input.id,
    user_id: input.userId,
    customer_id: input.customerId || null,
    status: toStoredStatus(input.status || 'active'),
    notes: input.notes || null,
    total_amount: input.totalAmount,
    discount_amount: input.discountAmount || 0,
    ticket_name: input.ticketName || null,
    ticket_code: input.ticketCode || null,
    ticket_source: input.ticketSource || 'pos',
    assigned_to: input.assignedTo || null,
    created_by: input.createdBy || null,
    completed_by: input.completedBy || null,
    completed_at: input.completedAt || null,
    void_reason_code: input.voidReasonCode || null,
    void_reason_note: input.voidReasonNote || null,
    voided_by: input.voidedBy || null,
    voided_at: input.voidedAt || null,
    action_authorization_id: input.actionAuthorizationId || null,
    location_id: input.locationId || null,
    table_id: input.tableId || null,
    created_at: input.createdAt || updated_at,
    updated_at,
  }
}

export const billColumnsOf = (ticket?: Partial<TicketBundle['ticket']> | null) => ({
  bill_print_count: Number(ticket?.bill_print_count ?? 0),
  first_bill_printed_at: ticket?.first_bill_printed_at ?? null,
  last_bill_printed_at: ticket?.last_bill_printed_at ?? null,
  last_bill_printed_by: ticket?.last_bill_printed_by ?? null,
})

export const buildTicketItemPayloads = (
  ticketId: string,
  lines: readonly TicketLineInput[],
  locationId: string | null | undefined,
  time = backendNow().toISOString(),
) =>
  lines.map((line) => ({
    id: line.id || randomUUID(),
    saved_order_id: ticketId,
    item_id: line.item_id || null,
    variation_id: line.variation_id || null,
    quantity: line.quantity,
    price_per_unit: unitPriceOf(line),
    total_price: lineTotalOf(line),
    status: line.status || 'pending',
    note: line.note || null,
    modifiers: parseModifiers(line.modifiers) as unknown as Json,
    is_new: Boolean(line.is_new),
    location_id: locationId || null,
    created_at: time,
    updated_at: time,
  }))

/** Only the device stores names. A variation that was added to the name for display is taken off again. */
export function lineNamesOf(line: Omit<TicketLineInput, 'quantity'> = {}) {
  const name = line.item_name || line.name || null
  const variation_name = line.variation_name || line.variationInfo?.name || null
  const suffix = ` (${variation_name})`
  return {
    item_name: variation_name && name?.endsWith(suffix) ? name.slice(0, -suffix.length) : name,
    variation_name,
    department_id: line.department_id || line.departmentId || null,
    department_name: line.department_name || line.departmentName || null,
  }
}

/** The lines of a save, with their names. */
export const toLineRows = (...save: Parameters<typeof buildTicketItemPayloads>): TicketLineRow[] =>
  buildTicketItemPayloads(...save).map((row, index) => ({ ...row, ...lineNamesOf(save[1][index]) }))

export const snapshotTicketBundle = ({
  ticket,
  items = [],
}: Pick<TicketBundle, 'ticket'> & Partial<TicketBundle>): TicketBundle => ({
  ticket: { ...ticket },
  items: items.map((line) => ({ ...line })),
})

// What is shown

export function toTicketLine(row: TicketLineInput & { id: string }, nameless = 'Item'): TicketLine {
  const { item_name, variation_name, department_id, department_name } = lineNamesOf(row)
  return {
    id: row.id,
    item_id: row.item_id || null,
    variation_id: row.variation_id || null,
    item_name: (item_name ?? nameless) + (variation_name ? ` (${variation_name})` : ''),
    variation_name,
    quantity: row.quantity,
    price_per_unit: unitPriceOf(row),
    total_price: lineTotalOf(row),
    status: row.status === 'completed' ? 'completed' : 'pending',
    note: row.note || null,
    modifiers: parseModifiers(row.modifiers),
    is_new: Boolean(row.is_new),
    ...(row.origin_id && { origin_id: row.origin_id }),
    ...(row.location_id && { location_id: row.location_id }),
    departmentId: department_id,
    departmentName: department_name,
  }
}

/** Adds to each ticket its own lines, in their order. */
export function withLines(
  tickets: readonly Ticket[],
  rows: readonly (TicketLineInput & { id: string; saved_order_id: string })[],
  nameless?: string,
): TicketWithItems[] {
  const lines = new Map(tickets.map(({ id }): [string, TicketLine[]] => [id, []]))
  for (const row of rows) lines.get(row.saved_order_id)?.push(toTicketLine(row, nameless))
  return tickets.map((ticket) => {
    const items = lines.get(ticket.id) ?? []
    return { ...ticket, items, itemCount: items.length, formattedTime: formatTimeAgo(ticket.created_at) }
  })
}

/** A ticket that is in both lists is shown as this device has changed it. Newest first. */
export function mergePendingTicketsWithCached<Entry extends { id: string; created_at?: string | null }>(
  pending: Entry[],
  others: Entry[],
): Entry[] {
  if (pending.length === 0) return others
  if (others.length === 0) return pending
  const pendingIds = new Set(pending.map(({ id }) => id))
  const timeOf = (ticket: Entry) => Date.parse(ticket.created_at ?? '') || 0
  return [...pending, ...others.filter(({ id }) => !pendingIds.has(id))].sort((a, b) => timeOf(b) - timeOf(a))
}
