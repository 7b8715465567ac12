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
function joinNotes(loadedNote: string, currentNote: string, ownNote: string): string {
  const [old, theirs, own] = [loadedNote, currentNote, ownNote].map((note) => note.split(', '))
  const parts = [...new Set([...theirs!, ...own!])]
  const stays = (part: string) => !old!.includes(part) || (theirs!.includes(part) && own!.includes(part))
  return parts.filter((part) => part && stays(part)).join(', ')
}

/** What the register has changed of the line since it was loaded. */
function changesOf(
  loaded: TicketLineRow,
  line: TicketLineRow,
  current: TicketLineRow,
): Partial<TicketLineRow> {
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value ?? null) !== JSON.stringify(loaded[field as keyof TicketLineRow] ?? null)
  const changes: Partial<TicketLineRow> = Object.fromEntries(Object.entries(line).filter(isChanged))
  const [loadedNote, currentNote] = [loaded.note ?? '', current.note ?? '']
  return 'note' in changes && currentNote !== loadedNote
    ? { ...changes, note: joinNotes(loadedNote, currentNote, line.note ?? '') }
    : changes
}

function changeLine(all: TicketLineRow[], loaded: TicketLineRow, line: TicketLineRow): TicketLineRow[] {
  const more = withoutNoise(line.quantity - loaded.quantity)
  const current = all.find(({ id }) => id === line.id)
  if (!current) return more > 0 ? [...all, { ...line, quantity: more }] : takeUnits(all, loaded, -more)
  const quantity = withoutNoise(current.quantity + more)
  if (quantity <= 0) return takeUnits(all, loaded, -more)
  const total_price = Math.max(0, withoutNoise(current.total_price + line.total_price - loaded.total_price))
  const changed = { ...current, ...changesOf(loaded, line, current), quantity, total_price }
  return all.map((one) => (one.id === line.id ? changed : one))
}

/** `current` are the ticket's lines by now. The register has made `lines` of those that it had `loaded`. */
export function changeLines(
  current: readonly TicketLineRow[],
  loaded: readonly TicketLineRow[],
  lines: readonly TicketLineRow[],
): TicketLineRow[] {
  const removed = loaded.filter(({ id }) => !lines.some((line) => line.id === id))
  const remaining = removed.reduce((rest, line) => takeUnits(rest, line, line.quantity), [...current])
  return lines.reduce((result, line) => {
    const before = loaded.find(({ id }) => id === line.id)
    return before ? changeLine(result, before, line) : [...result.filter(({ id }) => id !== line.id), line]
  }, remaining)
}
