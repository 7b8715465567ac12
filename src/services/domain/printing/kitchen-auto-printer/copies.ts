import { type SlipLine, usePrintJobsStore } from '@/store/usePrintJobsStore'
import { withoutNoise } from '@/utils/numbers'

import { readPrinted } from '../waiting-jobs/table'
import type { DepartmentPrintGroup, KitchenPrintLine } from './lines'

// "Print" on a ticket prints all of it. What the kitchen has had before gets a slip of its own that is marked as a
// copy, so that nothing is made twice.

export const toSlipLines = (lines: readonly KitchenPrintLine[]): SlipLine[] =>
  lines.flatMap(({ lineId, quantity, note }) => (lineId ? [{ id: lineId, quantity, note: note ?? '' }] : []))

/** Returns a function that takes up to `wanted` units of a line, and tells how many it has taken. */
function unitsOf(lines: readonly SlipLine[]) {
  const left = new Map<string, number>()
  for (const { id, quantity } of lines) left.set(id, (left.get(id) ?? 0) + quantity)
  return (id: string, wanted: number): number => {
    const taken = Math.min(wanted, left.get(id) ?? 0)
    left.set(id, (left.get(id) ?? 0) - taken)
    return taken
  }
}

/** What becomes of the dishes that the kitchen has had before. */
export type Repeats = 'marked as copies' | 'left out'

/**
 * Splits each slip into what is new and what this register has printed before. What waits for its printer is left out:
 * it prints by itself. Where repeats are left out, so is what was saved on the ticket, by whatever register.
 */
export async function partCopies(
  groups: readonly DepartmentPrintGroup[],
  repeats: Repeats,
): Promise<DepartmentPrintGroup[]> {
  const ids = groups.flatMap(({ items }) => items.flatMap(({ lineId }) => lineId ?? []))
  const printed = await readPrinted(ids)
  const takePrinted = unitsOf(printed)
  const takeWaiting = unitsOf(usePrintJobsStore.getState().jobs.flatMap(({ lines = [] }) => lines))
  const hasNewNote = ({ lineId, note }: KitchenPrintLine) =>
    !printed.some((line) => line.id === lineId && line.note === (note ?? ''))

  return groups.flatMap((group) => {
    const fresh: KitchenPrintLine[] = []
    const copied: KitchenPrintLine[] = []
    for (const line of group.items) {
      const { lineId = '', quantity, saved = 0 } = line
      const old = takePrinted(lineId, quantity)
      const known = old + takeWaiting(lineId, quantity - old)
      const more = withoutNoise(quantity - (repeats === 'left out' ? Math.max(known, saved) : known))
      if (old > 0 && repeats === 'marked as copies') copied.push({ ...line, quantity: old })
      if (more > 0) fresh.push({ ...line, quantity: more })
    }
    return [
      ...(fresh.length > 0 ? [{ ...group, items: fresh }] : []),
      ...(copied.length > 0 ? [{ ...group, items: copied, noteChanges: copied.filter(hasNewNote) }] : []),
    ]
  })
}
