import type { CartLine } from '@/types/cart'
import { withoutNoise } from '@/utils/numbers'

import { parseModifiers } from './records'

// What an update adds to a ticket. The "New" badge and the kitchen printer both go by this.

/** A line of a cart or of a ticket. */
export interface ComparedLine {
  item_id?: string | null
  variation_id?: string | null
  quantity?: number | null
  /** A list, or its JSON text. */
  modifiers?: unknown
  note?: string | null
}

interface PricedLine extends ComparedLine {
  price_per_unit: number
  total_price: number
}

/** The same for the same options, in whatever order they were chosen. */
export const optionsKey = (modifiers: unknown): string =>
  parseModifiers(modifiers)
    .map((option) => `${option?.option_id ?? ''}*${option?.quantity ?? 1}`)
    .sort()
    .join()

/** Lines are equal when item, variation and options are. */
export const lineKey = (line: ComparedLine): string =>
  [line.item_id, line.variation_id, optionsKey(line.modifiers)].join('_')

function sumByKeyAndNote<Line extends ComparedLine>(lines: readonly Line[]) {
  const sums = new Map<string, { line: Line; key: string; quantity: number }>()
  for (const line of lines) {
    const key = lineKey(line)
    const id = `${key}|${line.note ?? ''}`
    const sum = sums.get(id) ?? { line, key, quantity: 0 }
    sums.set(id, { ...sum, quantity: withoutNoise(sum.quantity + (line.quantity ?? 0)) })
  }
  return sums
}

/**
 * What `lines` have more than `saved`, with the increase as quantity. Equal lines are summed. A changed note alone adds
 * nothing, but tells which of several equal lines has grown.
 */
export function listAddedQuantities<Line extends ComparedLine>(
  saved: readonly ComparedLine[],
  lines: readonly Line[],
): (Line & { quantity: number })[] {
  const before = sumByKeyAndNote(saved)
  const after = sumByKeyAndNote(lines)
  function cancelOut(now: { quantity: number }, earlier?: { quantity: number }) {
    if (!earlier) return
    const common = Math.min(now.quantity, earlier.quantity)
    for (const sum of [now, earlier]) sum.quantity = withoutNoise(sum.quantity - common)
  }
  for (const [id, now] of after) cancelOut(now, before.get(id))
  for (const now of after.values()) {
    for (const earlier of before.values()) if (earlier.key === now.key) cancelOut(now, earlier)
  }
  return [...after.values()].flatMap(({ line, quantity }) => (quantity > 0 ? [{ ...line, quantity }] : []))
}

/** Whether the kitchen's slips for `saved` are outdated: a dish was taken off, or has another note or other options. */
export function contradictsSlips(
  saved: readonly (ComparedLine & { status?: string })[],
  lines: readonly ComparedLine[],
): boolean {
  const wanted = sumByKeyAndNote(lines)
  const ordered = sumByKeyAndNote(saved.filter(({ status }) => status !== 'completed'))
  return [...ordered].some(([id, { quantity }]) => quantity > (wanted.get(id)?.quantity ?? 0))
}

/** A smaller quantity and another price are not reported. */
function compareTicketItems<Saved extends ComparedLine, Line extends PricedLine>(
  originalItems: readonly Saved[],
  newItems: readonly Line[],
) {
  const savedKeys = new Set(originalItems.map(lineKey))
  const newKeys = new Set(newItems.map(lineKey))
  const wasSaved = (line: Line) => savedKeys.has(lineKey(line))
  return {
    originalItems,
    newItems,
    addedItems: newItems.filter((line) => !wasSaved(line)),
    updatedItems: listAddedQuantities(originalItems, newItems.filter(wasSaved)).map((line) => ({
      ...line,
      total_price: line.price_per_unit * line.quantity,
    })),
    removedItems: originalItems.filter((line) => !newKeys.has(lineKey(line))),
  }
}

const cartItemsToTicketItems = (lines: readonly CartLine[]) =>
  lines.map(({ item_id, variation_id, quantity, price, totalPrice, modifiers, note }) => ({
    item_id,
    variation_id,
    quantity,
    price_per_unit: price,
    total_price: totalPrice,
    modifiers,
    note,
  }))

export const TicketUpdateService = { compareTicketItems, cartItemsToTicketItems }
