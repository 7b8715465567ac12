import { type KitchenDish, type PrintJob, usePrintJobsStore } from '@/store/usePrintJobsStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import { distinct } from '@/utils/distinct'
import { withoutNoise } from '@/utils/numbers'

import { readDishes } from '../kept-jobs/table'
import type { DepartmentPrintGroup, KitchenPrintLine } from './lines'

// What is printed by hand is the whole ticket. The kitchen has to see what of it is new, and to make the rest only once.

/** A dish that the catalog lacks is known by its name. */
const kindOf = ({ kind, itemName, modifiers = [] }: KitchenPrintLine) =>
  kind ?? [itemName, ...modifiers].join('_')

const toDish = (line: KitchenPrintLine, quantity = line.quantity): KitchenDish => ({
  kind: kindOf(line),
  note: line.note ?? '',
  quantity,
})

export const dishesOf = (lines: readonly KitchenPrintLine[]): KitchenDish[] =>
  lines.map((line) => toDish(line))

function countUnits(dishes: readonly Pick<KitchenDish, 'kind' | 'quantity'>[]) {
  const counts = new Map<string, number>()
  const of = (kind: string) => counts.get(kind) ?? 0
  const add = (kind: string, quantity: number) => counts.set(kind, withoutNoise(of(kind) + quantity))
  for (const { kind, quantity } of dishes) add(kind, quantity)
  /** Answers how many there were to take. */
  function take(kind: string, wanted: number): number {
    const taken = Math.max(0, Math.min(wanted, of(kind)))
    add(kind, -taken)
    return taken
  }
  return { of, take }
}

const dishesIn = (jobs: readonly PrintJob[]) => jobs.flatMap(({ dishes = [] }) => dishes)

/** A slip that waits stays when something of it is on the ticket no more: that may have moved to another one. */
function findReplaced(jobs: readonly PrintJob[], ordered: readonly KitchenDish[]): PrintJob[] {
  const room = countUnits(ordered)
  return jobs.filter(({ dishes = [] }) => {
    const asked = countUnits(dishes)
    if (dishes.length === 0 || dishes.some(({ kind }) => asked.of(kind) > room.of(kind))) return false
    for (const { kind, quantity } of dishes) room.take(kind, quantity)
    return true
  })
}

/**
 * Parts each slip in what is new and what is a copy, and names the waiting ones that they take the place of. `stored` is
 * what the ticket had before: where tickets print by themselves that has printed, here or elsewhere, unless it is known
 * better.
 */
export async function partCopies(
  ticketId: string,
  groups: readonly DepartmentPrintGroup[],
  stored: readonly KitchenPrintLine[],
): Promise<{ groups: DepartmentPrintGroup[]; inPlaceOf: PrintJob[] }> {
  const ordered = dishesOf(groups.flatMap(({ items }) => items))
  const known = await readDishes(ticketId)
  const jobs = usePrintJobsStore.getState().jobs.filter((job) => job.ticketId === ticketId)
  const inPlaceOf = findReplaced(jobs, ordered)
  const printed = [
    ...known.filter((dish) => dish.is_printed),
    ...dishesIn(jobs.filter((job) => !inPlaceOf.includes(job))),
  ]
  const noted = countUnits(printed)
  const withDoubtful = countUnits([...printed, ...dishesIn(inPlaceOf.filter(({ isSent }) => isSent))])
  const missing = countUnits([
    ...known.filter((dish) => !dish.is_printed),
    ...dishesIn(inPlaceOf.filter(({ isSent }) => !isSent)),
  ])
  const { printTicketsOnSave, autoPrintReceivedTickets } = useTicketDisplaySettingsStore.getState()
  const before = countUnits(printTicketsOnSave || autoPrintReceivedTickets ? dishesOf(stored) : [])

  const all = countUnits(ordered)
  const copies = distinct(ordered.map(({ kind }) => kind)).map((kind) => {
    const had = Math.max(withDoubtful.of(kind), before.of(kind) - missing.of(kind))
    return { kind, quantity: Math.max(0, Math.min(had, all.of(kind))) }
  })
  const copied = countUnits(copies)
  const unnoted = countUnits(
    copies.map(({ kind, quantity }) => ({ kind, quantity: quantity - noted.of(kind) })),
  )

  function toCopy(group: DepartmentPrintGroup, items: KitchenPrintLine[]): DepartmentPrintGroup {
    const dishes = items.map((line) => toDish(line, unnoted.take(kindOf(line), line.quantity)))
    const noteChanges = items.filter((line) => {
      const notes = printed.filter(({ kind }) => kind === kindOf(line)).map(({ note }) => note)
      return notes.length > 0 && !notes.includes(line.note ?? '')
    })
    return { ...group, items, copy: { dishes, noteChanges } }
  }
  const parted = groups.flatMap((group) => {
    // What was ordered first comes first, and has printed first.
    const lines = group.items.map((line) => {
      const old = copied.take(kindOf(line), line.quantity)
      return { line, old, fresh: withoutNoise(line.quantity - old) }
    })
    const fresh = lines.flatMap((one) => (one.fresh > 0 ? [{ ...one.line, quantity: one.fresh }] : []))
    const old = lines.flatMap((one) => (one.old > 0 ? [{ ...one.line, quantity: one.old }] : []))
    return [
      ...(fresh.length > 0 ? [{ ...group, items: fresh }] : []),
      ...(old.length > 0 ? [toCopy(group, old)] : []),
    ]
  })
  return { groups: parted, inPlaceOf }
}
