import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
import { resetAtSignOut } from '@/store/account-stores'
import type { TicketLineSnapshot } from '@/types/cart'
import type { TicketSaveInput } from '@/types/ticket'

import type { DishChange } from './find-rounds'

/** By the line's id: how it was last saved here. Whoever did that was told to tell the kitchen. */
const saved = new Map<string, { what: string; quantity: number }>()
resetAtSignOut(() => saved.clear())

export function noteOwnChanges({ items }: TicketSaveInput, loaded: readonly TicketLineSnapshot[]): void {
  for (const { id } of loaded) if (id) saved.set(id, { what: '', quantity: 0 })
  for (const { id, quantity, ...line } of items)
    if (id && saved.has(id)) saved.set(id, { what: lineMergeKey(line), quantity })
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
