import type {
  MergeTicketsResult,
  SplitTicketInput,
  SplitTicketResult,
  TicketBundle,
  TicketLineRow,
  TicketRecord,
  TicketSplitMove,
} from '@/types/ticket'

import type { TicketChanges } from './change-log'
import { lineIdentityKey, lineMergeKey } from './line-keys'
import { toLineRecord } from './line-records'
import { billColumnsOf, buildTicketPayload } from './records'
import { makeTicketCode } from './ticket-code'

// Merging and splitting as `merge_tickets` and `split_ticket` do it: a ticket must cost the same without a network.

/** The backend counts in decimals, where 0.1 + 0.2 is 0.3 and 1.005 is half a cent above 1. */
const asDecimal = (value: number) => Number(value.toPrecision(15))

const roundToCents = (amount: number) => Math.round(asDecimal(amount * 100)) / 100

const sum = (...values: number[]) => Number(values.reduce((total, value) => total + value, 0).toFixed(8))

const totalOf = (lines: readonly TicketLineRow[], discount = 0) =>
  Math.max(0, sum(...lines.map((line) => line.total_price), -discount))

const withItems = (ticket: TicketRecord, items: TicketLineRow[], now: string): TicketBundle => ({
  ticket: { ...ticket, total_amount: totalOf(items, ticket.discount_amount), updated_at: now },
  items: items.map((line) => ({ ...line, saved_order_id: ticket.id, updated_at: now })),
})

const mergeNoteOf = (target: TicketRecord) =>
  `Merged into ticket ${target.ticket_code || target.id.slice(0, 8)}`

export const isMergedInto = (source: TicketRecord, target: TicketRecord): boolean =>
  source.void_reason_code === 'merged' && source.void_reason_note === mergeNoteOf(target)

export const isMerged = ({ source, target }: MergeTicketsResult): boolean =>
  isMergedInto(source.ticket, target.ticket)

export function mergeBundles(
  { target, source }: MergeTicketsResult,
  voidedBy: string | null,
  now: string,
): MergeTicketsResult & Pick<TicketChanges['merge'], 'joined'> {
  if (target.ticket.status !== 'active' || source.ticket.status !== 'active')
    throw new Error('Only active tickets can be merged')
  if (
    target.ticket.location_id !== source.ticket.location_id ||
    target.ticket.user_id !== source.ticket.user_id
  )
    throw new Error('Tickets must belong to the same business and location')

  const lines = target.items.map((line) => ({ ...line }))
  const joined: TicketChanges['merge']['joined'] = []
  const forKitchen = { is_new: true, status: 'pending' }
  for (const moved of source.items) {
    const same = lines.find((line) => lineMergeKey(line) === lineMergeKey(moved))
    if (!same) {
      lines.push({ ...moved, ...forKitchen })
      continue
    }
    joined.push({ line: moved.id, into: same.id })
    Object.assign(same, forKitchen, {
      quantity: sum(same.quantity, moved.quantity),
      total_price: sum(same.total_price, moved.total_price),
    })
  }
  const voided = {
    ...source.ticket,
    status: 'voided',
    void_reason_code: 'merged',
    void_reason_note: mergeNoteOf(target.ticket),
    voided_by: voidedBy,
    voided_at: now,
  }
  return { target: withItems(target.ticket, lines, now), source: withItems(voided, [], now), joined }
}

/** Each part is rounded on its own: together they may be a cent more than the line was. */
const partOf = (line: TicketLineRow, quantity: number): TicketLineRow => ({
  ...line,
  quantity,
  total_price: roundToCents((line.total_price * quantity) / line.quantity),
})

const isMeant = (line: TicketLineRow, move: TicketSplitMove) =>
  move.id ? line.id === move.id : lineIdentityKey(line) === lineIdentityKey(move)

/** The parts that move get their ids before the split, so that they are the same here and on the backend. */
export interface IdentifiedSplit extends SplitTicketInput {
  moves: readonly (TicketSplitMove & { new_id: string })[]
}

export function splitBundle(
  { ticket, items }: TicketBundle,
  { newTicketId, moves, newTicketName, createdBy }: IdentifiedSplit,
  now: string,
): SplitTicketResult & Pick<TicketChanges['split'], 'moves'> {
  if (ticket.status !== 'active') throw new Error('Only active tickets can be split')
  const staying = [...items]
  const moved: TicketLineRow[] = []
  const loggedMoves: TicketChanges['split']['moves'] = []
  for (const move of moves) {
    const index = staying.findIndex((line) => isMeant(line, move))
    const line = staying[index]
    if (!line) throw new Error('Split move references a missing ticket item')
    const rest = sum(line.quantity, -move.quantity)
    if (rest < 0) throw new Error('Cannot move more quantity than exists on the ticket')
    const { new_id } = move
    loggedMoves.push({ ...move, id: line.id, line: toLineRecord(line, ticket) })
    // A line that moves whole keeps its id, by which other registers know it.
    const part = rest > 0 ? { id: new_id, origin_id: line.origin_id ?? line.id } : { id: line.id }
    moved.push({ ...partOf(line, move.quantity), ...part, is_new: false })
    staying.splice(index, 1, ...(rest > 0 ? [partOf(line, rest)] : []))
  }
  if (!staying.some((line) => line.quantity > 0))
    throw new Error('Split must leave at least one item on the original ticket')
  if (totalOf(moved) <= 0) throw new Error('At least one item quantity must be moved')

  // If the discount is more than what stays on the ticket, the rest of it moves along: guests who pay apart owe no more
  // than together.
  const discountAmount = Math.max(0, sum(ticket.discount_amount, -totalOf(staying)))
  const source = { ...ticket, discount_amount: sum(ticket.discount_amount, -discountAmount) }
  const made = buildTicketPayload({
    id: newTicketId,
    userId: ticket.user_id,
    customerId: ticket.customer_id,
    ticketName: newTicketName,
    ticketCode: makeTicketCode(newTicketId, ticket.location_id),
    ticketSource: ticket.ticket_source,
    assignedTo: ticket.assigned_to,
    createdBy: createdBy || ticket.created_by,
    locationId: ticket.location_id,
    updatedAt: now,
    totalAmount: totalOf(moved, discountAmount),
    discountAmount,
    items: moved,
  })
  return {
    moves: loggedMoves,
    source: withItems(source, staying, now),
    newTicket: withItems({ ...made, ...billColumnsOf() }, moved, now),
  }
}
