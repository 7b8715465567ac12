import type { TicketLineRow } from '@/types/ticket'
import { withoutNoise } from '@/utils/numbers'

import { lineMergeKey } from './line-keys'

// Applies what a register has changed since it loaded a ticket to the lines that the ticket has now. The backend does
// the same.

/** Takes units off the line itself first, then off equal lines. */
function takeUnits(lines: TicketLineRow[], wanted: TicketLineRow, units: number): TicketLineRow[] {
  let left = units
  const isEqual = (line: TicketLineRow) => lineMergeKey(line) === lineMergeKey(wanted)
  const inTurn = [
    ...lines.filter(({ id }) => id === wanted.id),
    ...lines.filter((line) => line.id !== wanted.id && isEqual(line)),
  ]
  const rest = new Map<string, TicketLineRow | null>()
  for (const line of inTurn) {
    const part = Math.min(line.quantity, left)
    if (part <= 0) continue
    left -= part
    const quantity = withoutNoise(line.quantity - part)
    const total_price = withoutNoise((line.total_price * quantity) / line.quantity)
    rest.set(line.id, quantity > 0 ? { ...line, quantity, total_price } : null)
  }
  return lines.flatMap((line) => (rest.has(line.id) ? (rest.get(line.id) ?? []) : line))
}

/** Joins the notes of two registers that changed the same line. A part that either has removed is left out. */
function joinNotes(before: string, there: string, here: string): string {
  const [old, theirs, own] = [before, there, here].map((note) => note.split(', '))
  const parts = [...new Set([...theirs!, ...own!])]
  const stays = (part: string) => !old!.includes(part) || (theirs!.includes(part) && own!.includes(part))
  return parts.filter((part) => part && stays(part)).join(', ')
}

/** What differs from the loaded line. */
function changesOf(
  loaded: TicketLineRow,
  line: TicketLineRow,
  stored: TicketLineRow,
): Partial<TicketLineRow> {
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value ?? null) !== JSON.stringify(loaded[field as keyof TicketLineRow] ?? null)
  const changes: Partial<TicketLineRow> = Object.fromEntries(Object.entries(line).filter(isChanged))
  const [before, there] = [loaded.note ?? '', stored.note ?? '']
  return 'note' in changes && there !== before
    ? { ...changes, note: joinNotes(before, there, line.note ?? '') }
    : changes
}

function changeLine(there: TicketLineRow[], loaded: TicketLineRow, line: TicketLineRow): TicketLineRow[] {
  const more = withoutNoise(line.quantity - loaded.quantity)
  const stored = there.find(({ id }) => id === line.id)
  if (!stored) return more > 0 ? [...there, { ...line, quantity: more }] : takeUnits(there, loaded, -more)
  const quantity = withoutNoise(stored.quantity + more)
  if (quantity <= 0) return takeUnits(there, loaded, -more)
  const total_price = Math.max(0, withoutNoise(stored.total_price + line.total_price - loaded.total_price))
  const changed = { ...stored, ...changesOf(loaded, line, stored), quantity, total_price }
  return there.map((one) => (one.id === line.id ? changed : one))
}

export function changeLines(
  there: readonly TicketLineRow[],
  loaded: readonly TicketLineRow[],
  lines: readonly TicketLineRow[],
): TicketLineRow[] {
  const removed = loaded.filter(({ id }) => !lines.some((line) => line.id === id))
  const left = removed.reduce((rest, line) => takeUnits(rest, line, line.quantity), [...there])
  return lines.reduce((result, line) => {
    const before = loaded.find(({ id }) => id === line.id)
    return before ? changeLine(result, before, line) : [...result.filter(({ id }) => id !== line.id), line]
  }, left)
}
