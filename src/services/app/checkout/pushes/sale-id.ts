import { saleIdOf } from '@/services/domain/cart/cart-line'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'
import { toWholeUnits } from '@/utils/money'

import { thisRun } from '../this-run'
import { listPushes, type Push } from './kept-pushes'

/** A cashier who finds the cart empty after a restart rings it up again at once. Later the same goods are others'. */
const RUNG_UP_AGAIN_WITHIN_MS = 5 * 60_000

/** By the lines' own id: the sale that they were before a restart. Each is found again once. */
const rungUpAgain = new Map<string, string | null>()

const wasCutOff = (push: Push) =>
  push.run !== thisRun &&
  !push.isSurplus &&
  !push.part &&
  ![...rungUpAgain.values()].includes(push.saleId) &&
  Date.now() - push.sentAt < RUNG_UP_AGAIN_WITHIN_MS

function containsGoods(lines: CartLine[], wanted: CartLine[]): boolean {
  const countOf = (all: CartLine[], id: string) =>
    all.reduce((sum, { variation_id, quantity }) => sum + (variation_id === id ? quantity : 0), 0)
  return wanted.every(({ variation_id: id }) => countOf(lines, id) >= countOf(wanted, id))
}

/**
 * Which sale these lines are. A restart empties the cart while a phone may still pay for it: the next sale with the same
 * goods is that one, rung up again. `amount` may be that of a part.
 */
export function findSaleId(lines: CartLine[], amount: number): string | null {
  const own = saleIdOf(lines)
  if (!own) return null
  const { ctx, totalAmount } = useSplitPaymentStore.getState()
  const total = saleIdOf(ctx?.cartItems ?? []) === own ? totalAmount : amount
  const known = rungUpAgain.get(own)
  if (known) return known
  const cutOff = listPushes().find(
    (push) =>
      wasCutOff(push) &&
      findTicketIdOf(push.sale.cartItems) === findTicketIdOf(lines) &&
      push.saleId !== own &&
      push.sale.amount <= toWholeUnits(total) &&
      containsGoods(lines, push.sale.cartItems),
  )
  if (!cutOff) return own
  rungUpAgain.set(own, cutOff.saleId)
  return cutOff.saleId
}
