import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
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
  }))

type Amounts = Map<string, number>

const add = (amounts: Amounts, what: string, quantity: number) =>
  amounts.set(what, withoutNoise((amounts.get(what) ?? 0) + quantity))

const covers = (more: Amounts, less: Amounts) =>
  less.size > 0 && [...less].every(([what, quantity]) => (more.get(what) ?? 0) >= quantity)

/** What each ticket has less than before. */
function listLosses(known: ReadonlyMap<string, KnownLine>, tickets: readonly TicketWithItems[]) {
  const present = new Map(tickets.flatMap(({ items }) => items.map(({ id, quantity }) => [id, quantity])))
  const losses = new Map<string, Amounts>()
  for (const { id, ticketId, what, quantity, isOpen } of known.values()) {
    const lost = quantity - (present.get(id) ?? 0)
    if (!isOpen || lost <= 0) continue
    losses.set(ticketId, add(losses.get(ticketId) ?? new Map(), what, lost))
  }
  return losses
}

function takeOff(lines: TicketLine[], moved: Amounts): TicketLine[] {
  const left = new Map(moved)
  return lines.flatMap((line) => {
    const what = lineMergeKey(line)
    const taken = Math.min(line.quantity, left.get(what) ?? 0)
    add(left, what, -taken)
    const quantity = withoutNoise(line.quantity - taken)
    return quantity > 0 ? [{ ...line, quantity }] : []
  })
}

/**
 * What the tickets have more than the kitchen knows of. Food that has only moved is no new work: a part that was split
 * off, and equal lines that a merge has joined, have other ids than before.
 */
export async function findRounds(
  known: ReadonlyMap<string, KnownLine>,
  tickets: readonly TicketWithItems[],
  isKnownTicket: (id: string) => boolean,
  wasMerged: (ticketId: string) => Promise<boolean>,
): Promise<Round[]> {
  const losses = listLosses(known, tickets)
  const open = new Set(tickets.map(({ id }) => id))
  const rounds: Round[] = []
  for (const ticket of tickets) {
    const isFirst = !isKnownTicket(ticket.id)
    let lines = ticket.items.flatMap((line) => {
      const quantity = withoutNoise(line.quantity - (known.get(line.id)?.quantity ?? 0))
      return quantity > 0 ? [{ ...line, quantity }] : []
    })
    for (const [sourceId, lost] of lines.length > 0 ? losses : []) {
      if (sourceId === ticket.id) continue
      const added: Amounts = new Map()
      for (const line of lines) add(added, lineMergeKey(line), line.quantity)
      const hasMoved = open.has(sourceId)
        ? isFirst && covers(lost, added)
        : covers(added, lost) && (await wasMerged(sourceId))
      if (hasMoved) lines = takeOff(lines, lost)
    }
    if (lines.length > 0) rounds.push({ ticket, lines, isFirst })
  }
  return rounds
}
