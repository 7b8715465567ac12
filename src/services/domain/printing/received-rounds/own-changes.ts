import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
import { resetAtSignOut } from '@/store/account-stores'
import type { TicketLineSnapshot } from '@/types/cart'
import type { TicketSaveInput } from '@/types/ticket'

import type { DishChange } from './find-rounds'

/** By the line's id: how it was last changed here. Whoever did that was told to tell the kitchen. */
const saved = new Map<string, { what: string; quantity: number }>()
resetAtSignOut(() => saved.clear())

export function noteOwnChanges({ items }: TicketSaveInput, loaded: readonly TicketLineSnapshot[]): void {
  for (const { id, quantity, ...before } of loaded) {
    if (!id) continue
    const line = items.find((one) => one.id === id)
    const now = line ? { what: lineMergeKey(line), quantity: line.quantity } : { what: '', quantity: 0 }
    // What was left alone here, others may change and take back.
    const isChange = now.quantity < quantity || now.what !== lineMergeKey(before)
    if (isChange || saved.has(id)) saved.set(id, now)
  }
}

/** Once for each: the next one is of another register. */
export function isOwnChange({ ticket, before, now }: DishChange): boolean {
  const own = saved.get(before.id)
  if (!own) return false
  const left = ticket.items.find(({ id }) => id === before.id)?.quantity ?? 0
  const isOwn = now ? own.what === lineMergeKey(now) : left >= own.quantity
  if (isOwn) saved.delete(before.id)
  return isOwn
}
