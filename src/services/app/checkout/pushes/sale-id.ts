import { saleIdOf } from '@/services/domain/cart/cart-line'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'
import { toWholeUnits } from '@/utils/money'

import { thisRun } from '../this-run'
import { goodsOf, listPushes, type Push, updatePush } from './kept-pushes'

/** A cashier who finds the cart empty after a restart rings it up again at once. Later the same goods are others'. */
const RUNG_UP_AGAIN_WITHIN_MS = 10 * 60_000

const wasCutOff = (push: Push) =>
  push.run !== thisRun &&
  !push.isSurplus &&
  !push.part &&
  push.rungUpIn !== thisRun &&
  Date.now() - push.sentAt < RUNG_UP_AGAIN_WITHIN_MS

/**
 * Which sale these lines are. A restart empties the cart while a phone may still pay for it: the next sale of the same
 * goods for the same money is that one, rung up again. `amount` may be that of a part.
 */
export function findSaleId(lines: CartLine[], amount: number): string | null {
  const own = saleIdOf(lines)
  if (!own) return null
  const { ctx, totalAmount } = useSplitPaymentStore.getState()
  const total = saleIdOf(ctx?.cartItems ?? []) === own ? totalAmount : amount
  const pushes = listPushes()
  const known = pushes.find((push) => push.rungUpAs === own)
  if (known) return known.saleId
  const cutOff = pushes.find(
    (push) =>
      wasCutOff(push) &&
      findTicketIdOf(push.sale.cartItems) === findTicketIdOf(lines) &&
      push.saleId !== own &&
      push.sale.amount === toWholeUnits(total) &&
      goodsOf(push.sale.cartItems) === goodsOf(lines),
  )
  if (!cutOff) return own
  updatePush(cutOff, { rungUpAs: own, rungUpIn: thisRun })
  return cutOff.saleId
}
