import type { TicketLineInput } from '@/types/ticket'

import { optionsKey } from './line-comparison'
import { lineTotalOf, unitPriceOf } from './records'

type Identity = Pick<TicketLineInput, 'item_id' | 'variation_id' | 'note'>

export const lineIdentityKey = (line: Identity): string =>
  [line.item_id, line.variation_id, line.note].join('|')

/** With how often each option is taken. */
export const modifierSignature = optionsKey

/** Lines with the same key become one in a merge. */
export const lineMergeKey = (line: Identity & Pick<TicketLineInput, 'modifiers'>): string =>
  `${lineIdentityKey(line)}|${modifierSignature(line.modifiers)}`

/** What a bill says of a line. Options count: one can be swapped for another of the same price. */
export function ticketItemContentKey(line: TicketLineInput): string {
  const amounts = [Number(line.quantity ?? 0), unitPriceOf(line), lineTotalOf(line)]
  return [line.item_id, line.variation_id, ...amounts, line.note, optionsKey(line.modifiers)].join('|')
}

const contentOf = (lines: readonly TicketLineInput[]) => lines.map(ticketItemContentKey).sort().join('\n')

export const haveTicketItemsChanged = (
  stored: readonly TicketLineInput[],
  lines: readonly TicketLineInput[],
): boolean => contentOf(stored) !== contentOf(lines)
