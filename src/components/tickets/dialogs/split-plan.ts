/*
 * Works out a ticket split as pure data. planSplit turns the units chosen per line into rows for
 * display, moves for the request, and a count and value for each side. stepMove gives the next
 * amount for a row, which the caller stores and feeds back through toMove.
 */
import type { TicketLine, TicketSplitMove } from '@/types/ticket'

export type SplitLine = Pick<
  TicketLine,
  'id' | 'item_id' | 'variation_id' | 'item_name' | 'variation_name' | 'quantity' | 'total_price' | 'note'
>

export interface SplitRequest {
  moves: TicketSplitMove[]
  newTicketName?: string
}

export interface SplitRow {
  line: SplitLine
  move: number
  keep: number
}

export interface SplitShare {
  count: number
  value: number
}

/** 2.3 kg less 1 is 1.3, not 1.2999999999999998. */
const tidy = (quantity: number) => Number(quantity.toFixed(9))

/** The last step reaches a fractional quantity exactly: 0, 1, 2, 2.5. */
export const stepMove = ({ line, move }: SplitRow, by: -1 | 1): number =>
  Math.max(0, Math.min(line.quantity, tidy(move + by)))

function shareOf(rows: SplitRow[], side: 'move' | 'keep'): SplitShare {
  // A line with quantity 0 would otherwise divide by zero and turn the whole sum into NaN or
  // Infinity.
  const unitValue = ({ quantity, total_price }: SplitLine) => (quantity ? total_price / quantity : 0)
  return {
    count: tidy(rows.reduce((sum, row) => sum + row[side], 0)),
    value: rows.reduce((sum, row) => sum + unitValue(row.line) * row[side], 0),
  }
}

/** What moves and what stays. `toMove` has the units to move by line id. */
export function planSplit(lines: readonly SplitLine[], toMove: Readonly<Record<string, number>>) {
  const rows = lines.map((line): SplitRow => {
    // A line without an entry stays whole. The amount is taken as given, so it must already lie
    // between 0 and the line's quantity, as stepMove's results do.
    const move = toMove[line.id] ?? 0
    return { line, move, keep: tidy(line.quantity - move) }
  })
  // Untouched lines are left out, so an empty list means that nothing moves.
  const moves = rows
    .filter(({ move }) => move > 0)
    .map(({ line: { id, item_id, variation_id, note }, move }) => ({
      id,
      item_id,
      variation_id,
      note,
      quantity: move,
    }))
  return { rows, moves, moved: shareOf(rows, 'move'), staying: shareOf(rows, 'keep') }
}
