import {
  billColumnsOf,
  buildTicketPayload,
  lineNamesOf,
  toTicketLine,
} from '@/services/domain/ticket-service/records'
import type {
  ListedTicket,
  TicketBundle,
  TicketLine,
  TicketLineInput,
  TicketSaveInput,
  TicketWithItems,
} from '@/types/ticket'

// A ticket as lists show it between its change and their next load

/** The same line, else the first of its item and variation. */
const findPreviousTicketItem = (line: TicketLineInput, older: readonly TicketLine[]) =>
  older.find(({ id }) => id === line.id) ??
  older.find(
    (old) => old.item_id && old.item_id === line.item_id && old.variation_id === (line.variation_id ?? null),
  )

/** What the line does not say, its previous version does. Options too: it may be recalled and saved as shown. */
function mapOptimisticTicketItem(line: TicketLineInput, previous?: TicketLine): TicketLine {
  const names = lineNamesOf(line)
  return toTicketLine({
    id: line.id || previous?.id || `temp-${Math.random()}`,
    item_id: line.item_id,
    variation_id: line.variation_id,
    quantity: line.quantity,
    item_name: names.item_name ?? previous?.item_name,
    variation_name: names.variation_name ?? previous?.variation_name,
    price_per_unit: line.price ?? line.price_per_unit ?? previous?.price_per_unit,
    total_price: line.totalPrice ?? line.total_price ?? previous?.total_price,
    status: line.status || previous?.status,
    note: line.note ?? previous?.note,
    modifiers: line.modifiers ?? previous?.modifiers,
    is_new: line.is_new ?? previous?.is_new,
    // Without it, a part that was split off looks like a new dish to the register that prints for the kitchen.
    origin_id: line.origin_id ?? (previous?.id === line.id ? previous?.origin_id : null),
    departmentId: names.department_id ?? previous?.departmentId,
    departmentName: names.department_name ?? previous?.departmentName,
  })
}

const linesOf = (lines: readonly TicketLineInput[], older: readonly TicketLine[] = []) => ({
  items: lines.map((line) => mapOptimisticTicketItem(line, findPreviousTicketItem(line, older))),
  itemCount: lines.length,
})

const NO_NAMES = {
  customer_name: null,
  customer_phone: null,
  customer_email: null,
  created_by_name: null,
  assigned_to_name: null,
  completed_by_name: null,
}

/** What the cart has stored. */
export interface CreatedTicket extends Omit<TicketSaveInput, 'id'> {
  ticketId: string
  createdByName?: string | null
  assignedToName?: string | null
}

export type UpdatedTicket = Omit<CreatedTicket, 'userId'> & { userId?: string }

export const toCreatedTicket = (input: CreatedTicket, currentLocationId?: string): TicketWithItems => ({
  ...buildTicketPayload({ ...input, id: input.ticketId, locationId: input.locationId || currentLocationId }),
  ...billColumnsOf(),
  ...NO_NAMES,
  ...linesOf(input.items),
  sync_status: 'pending',
  created_by_name: input.createdByName ?? null,
  assigned_to_name: input.assignedToName ?? null,
  formattedTime: 'Just now',
})

export const toUpdatedTicket = (
  entry: ListedTicket,
  input: UpdatedTicket,
  currentLocationId?: string,
): ListedTicket => ({
  ...entry,
  ...linesOf(input.items, entry.items),
  ticket_name: input.ticketName ?? null,
  notes: input.notes ?? null,
  total_amount: input.totalAmount,
  discount_amount: input.discountAmount || 0,
  customer_id: input.customerId || null,
  ticket_code: input.ticketCode ?? entry.ticket_code,
  ticket_source: input.ticketSource ?? entry.ticket_source,
  assigned_to: input.assignedTo ?? entry.assigned_to,
  created_by_name: input.createdByName ?? entry.created_by_name,
  assigned_to_name: input.assignedToName ?? entry.assigned_to_name,
  location_id: input.locationId ?? entry.location_id ?? currentLocationId ?? null,
  sync_status: 'pending',
  updated_at: new Date().toISOString(),
})

const clockTimeOf = (time: string | null) =>
  time ? new Date(time).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }) : ''

/** A ticket of a merge or a split, with the names that only the tickets it came from know. */
export function enrichTicketBundle(
  ticket: TicketBundle['ticket'],
  lines: readonly TicketLineInput[] = [],
  related: readonly ((ListedTicket & { formattedTime?: string }) | null | undefined)[] = [],
): TicketWithItems {
  const known = related.filter((one) => one != null)
  const base = known.find(({ id }) => id === ticket.id) ?? known[0]
  const older = known.flatMap(({ items = [] }) => items)
  return {
    ...NO_NAMES,
    ...base,
    ...ticket,
    ...linesOf(lines, older),
    formattedTime: base?.formattedTime ?? clockTimeOf(ticket.created_at),
  }
}
