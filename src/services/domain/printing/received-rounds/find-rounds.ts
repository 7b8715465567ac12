import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
import { isVoidedStatus } from '@/services/domain/ticket-service/records'
import { isMergedInto } from '@/services/domain/ticket-service/structure-rules'
import type { TicketLine, TicketWithItems } from '@/types/ticket'
import { withoutNoise } from '@/utils/numbers'

/** A line as the kitchen has it. A line keeps its id when its ticket is changed, merged or opened anew. */
export interface KnownLine {
  id: string
  ticketId: string
  /** Its item, variation, options and note. */
  what: string
  quantity: number
  /** It was on an open ticket when the tickets were last looked at. */
  isOpen: boolean
  /** As it was read. */
  line?: TicketLine
}

/** Of a dish that was asked for before. */
export interface DishChange {
  /** The one that it is on by now, or was on when that was voided. */
  ticket: TicketWithItems
  before: KnownLine
  /** With another note or other options. Null when it was taken off, or some of it. */
  now: TicketLine | null
  quantity: number
}

export interface Round {
  ticket: TicketWithItems
  /** With the quantity that was added. */
  lines: TicketLine[]
  isFirst: boolean
}

export const toKnownLines = ({ id: ticketId, items }: TicketWithItems): KnownLine[] =>
  items.map((line) => ({
    id: line.id,
    ticketId,
    what: lineMergeKey(line),
    quantity: line.quantity,
    isOpen: true,
    line,
  }))

type KnownLines = ReadonlyMap<string, KnownLine>

/** What is asked for beside the dish. Its ids go when the catalog loses it. */
const wishOf = (what: string) => what.split('|').slice(2).join('|')

const findWishChange = (
  ticket: TicketWithItems,
  before: KnownLine,
  line: TicketLine,
  what = before.what,
): DishChange[] =>
  wishOf(what) === wishOf(lineMergeKey(line)) ? [] : [{ ticket, before, now: line, quantity: line.quantity }]

/** What others have changed of a line that was just printed here, before any look saw it. */
export function findEarlyChanges(
  ticket: TicketWithItems,
  before: KnownLine,
  line: TicketLine,
  tickets: readonly TicketWithItems[],
): DishChange[] {
  // Some may only have been split off.
  const parts = tickets.flatMap(({ items }) => items.filter(({ origin_id }) => origin_id === line.id))
  const left = [line, ...parts].reduce((sum, { quantity }) => sum + quantity, 0)
  const fewer = withoutNoise(before.quantity - left)
  const isLess = before.ticketId === ticket.id && fewer > 0
  return [
    ...findWishChange(ticket, before, line),
    ...(isLess ? [{ ticket, before, now: null, quantity: fewer }] : []),
  ]
}

/** Tickets between which lines have moved since the last look are one family. Answers a name for that of each ticket. */
function findFamilies(
  known: KnownLines,
  tickets: readonly TicketWithItems[],
  present: ReadonlySet<string>,
): (ticketId: string) => string {
  const parents = new Map<string, string>()
  const familyOf = (id: string): string => {
    const parent = parents.get(id)
    return parent === undefined ? id : familyOf(parent)
  }
  function join(one: string, other: string | undefined) {
    const [from, to] = [familyOf(one), familyOf(other ?? one)]
    if (from !== to) parents.set(from, to)
  }

  /** By the line that parts were split off. */
  const holders = new Map<string, string[]>()
  for (const { id, items } of tickets)
    for (const line of items) {
      const first = line.origin_id ?? line.id
      holders.set(first, [...(holders.get(first) ?? []), id])
    }
  for (const ticket of tickets) {
    for (const { id, origin_id } of ticket.items) {
      const before = known.get(id)
      if (before?.ticketId === ticket.id) continue
      join(ticket.id, before?.ticketId)
      if (!origin_id) continue
      for (const holder of [known.get(origin_id)?.ticketId, ...holders.get(origin_id)!])
        join(ticket.id, holder)
    }
    if (isVoidedStatus(ticket.status))
      join(ticket.id, tickets.find((target) => isMergedInto(ticket, target))?.id)
  }
  // A register that has not heard of a split takes the money for all of it.
  const paid = new Set(tickets.filter(({ status }) => status === 'completed').map(({ id }) => id))
  for (const { id, ticketId, isOpen, line } of known.values())
    if (isOpen && !present.has(id))
      for (const holder of holders.get(line?.origin_id ?? id) ?? [])
        if (paid.has(holder)) join(ticketId, holder)
  return familyOf
}

/**
 * What the tickets have more than the kitchen knows of. Food that has only moved is no new work, whatever ids its lines
 * have by now: it is counted in all tickets of a family together. `closed` are those that have left the open ones since
 * the last look, and those that were opened and closed in between. Tells the changes of what the kitchen knows as well.
 */
export function findRounds(
  known: KnownLines,
  open: readonly TicketWithItems[],
  closedSince: readonly TicketWithItems[],
): { rounds: Round[]; changes: DishChange[] } {
  // Nobody eats what is on a voided ticket.
  const closed = closedSince.map((ticket) =>
    isVoidedStatus(ticket.status) ? { ...ticket, items: [] } : ticket,
  )
  const tickets = [...open, ...closed]
  const present = new Set(tickets.flatMap(({ items }) => items.map(({ id }) => id)))
  const familyOf = findFamilies(known, tickets, present)
  /** By family and kind. */
  const missing = new Map<string, number>()
  /** What the kitchen has of lines that were split off each other, by the first of them: each may have got a note since. */
  const parts = new Set(
    tickets.flatMap(({ items }) =>
      items.map(({ id, origin_id }) => `${origin_id ?? id} ${known.get(id)?.what}`),
    ),
  )
  /** Another note is no new work, neither on the line nor on a part of it. */
  function whatOf(line: TicketLine): string {
    const what = lineMergeKey(line)
    const isPart = parts.has(`${line.origin_id} ${what}`)
    return known.get(line.id)?.what ?? (isPart ? what : (known.get(line.origin_id ?? '')?.what ?? what))
  }
  const keyOf = (ticketId: string, line: TicketLine) => `${familyOf(ticketId)} ${whatOf(line)}`
  const count = (key: string, units: number) =>
    missing.set(key, withoutNoise((missing.get(key) ?? 0) + units))
  const addedTo = ({ id, quantity }: TicketLine) => quantity - (known.get(id)?.quantity ?? 0)

  for (const { id, items } of tickets) for (const line of items) count(keyOf(id, line), addedTo(line))
  const looked = new Set(tickets.map(({ id }) => id))
  for (const { id, ticketId, what, quantity, isOpen } of known.values())
    if (isOpen && looked.has(ticketId) && !present.has(id)) count(`${familyOf(ticketId)} ${what}`, -quantity)

  const asked = new Map<TicketLine, number>()
  function ask(ticket: TicketWithItems, unitsOf: (line: TicketLine) => number) {
    for (const line of ticket.items) {
      const key = keyOf(ticket.id, line)
      const before = asked.get(line) ?? 0
      const quantity = withoutNoise(Math.min(unitsOf(line) - before, missing.get(key) ?? 0))
      if (quantity <= 0) continue
      count(key, -quantity)
      asked.set(line, withoutNoise(before + quantity))
    }
  }
  // A merge may have joined other lines with a known one: what came on since is rather the line that is new.
  for (const ticket of open) ask(ticket, (line) => (known.has(line.id) ? 0 : line.quantity))
  for (const ticket of open) ask(ticket, addedTo)
  // What is left of a line that was paid in part keeps its id: that may be less than before, and new all the same.
  for (const ticket of open)
    ask(ticket, ({ id, quantity }) => (known.get(id)?.ticketId === ticket.id ? 0 : quantity))
  for (const ticket of closed) ask(ticket, addedTo)
  const changes = open.flatMap((ticket) =>
    ticket.items.flatMap((line): DishChange[] => {
      const before = known.get(line.id) ?? known.get(line.origin_id ?? '')
      return before ? findWishChange(ticket, before, line, whatOf(line)) : []
    }),
  )
  const quantities = new Map(tickets.flatMap(({ items }) => items.map(({ id, quantity }) => [id, quantity])))
  // A payment that comes late takes its food from wherever that was merged to.
  const paidLately = new Set(
    closed.flatMap(({ status, items }) => (status === 'completed' ? items.map(lineMergeKey) : [])),
  )
  for (const before of known.values()) {
    if (!before.isOpen || paidLately.has(before.what)) continue
    const family = familyOf(before.ticketId)
    const ticket =
      open.find(({ id }) => id === before.ticketId) ??
      open.find(({ id }) => familyOf(id) === family) ??
      closed.find(({ id, status }) => id === before.ticketId && isVoidedStatus(status))
    if (!ticket) continue
    const key = `${family} ${before.what}`
    const fewer = before.quantity - (quantities.get(before.id) ?? 0)
    // What is fewer here may have moved, or be ordered anew there.
    const quantity = withoutNoise(Math.min(fewer, -(missing.get(key) ?? 0)))
    if (quantity <= 0) continue
    count(key, quantity)
    changes.push({ ticket, before, now: null, quantity })
  }
  const rounds = tickets.flatMap((ticket) => {
    const lines = ticket.items.flatMap((line) => {
      const quantity = asked.get(line)
      return quantity ? [{ ...line, quantity }] : []
    })
    return lines.length > 0 ? [{ ticket, lines, isFirst: !known.has(ticket.id) }] : []
  })
  return { rounds, changes }
}
