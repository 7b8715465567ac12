import { shareALine } from '@/services/domain/cart/cart-line'
import { snapshotOf, ticketLineIdOf } from '@/services/domain/cart/ticket-lines'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { findSplitOfSale } from '../split-of-sale'
import { isPushOf, listPushes, updatePush } from './kept-pushes'
import { findSaleId } from './sale-id'

// A sale may go to a ticket while a phone is asked to pay for it. The push then pays the ticket, which would be charged
// again otherwise.

const lastTurns = new Map<string | null, Promise<unknown>>()

/** Its push may be paid while the sale is being saved: whichever comes second finds what the first has left. */
export function inTurnOfSale<Result>(saleId: string | null, work: () => Promise<Result>): Promise<Result> {
  const turn = Promise.resolve(lastTurns.get(saleId)).then(work)
  const ended = turn
    .catch(() => undefined)
    .then(() => {
      if (lastTurns.get(saleId) === ended) lastTurns.delete(saleId)
    })
  lastTurns.set(saleId, ended)
  return turn
}

function asSaved(line: CartLine, saved: readonly CartLine[], ticketId: string): CartLine {
  const there = saved.find((other) => shareALine([line], [other]))
  const paid = { ...line, ticketId, takenOff: undefined }
  if (!there) return paid
  const quantity = Math.min(line.quantity, there.quantity)
  const [snapshot] = snapshotOf([{ ...line, ticketLine: undefined, quantity }])
  const { status } = line.ticketLine ?? {}
  return { ...paid, ticketLine: { ...snapshot!, id: ticketLineIdOf(ticketId, line), status } }
}

/**
 * Call it before these lines are saved on the ticket: the app may end before the answer. Their pushes then pay what they
 * were sent for, and leave the rest of it open. Gives the way back, for a save that is refused.
 */
export function movePushesToTicket(saved: readonly CartLine[], ticketId: string): () => void {
  const saleId = findSaleId(saved)
  const split = findSplitOfSale(saleId)
  const moveSplit = (edit: (line: CartLine) => CartLine) =>
    split &&
    useSplitPaymentStore
      .getState()
      .changeLines((split.ctx?.cartItems ?? []).map(edit), split.checkoutSessionId)
  moveSplit((line) => asSaved(line, saved, ticketId))
  const moved = listPushes().filter(
    (push) => isPushOf(push, saleId) && shareALine(push.sale.cartItems, saved),
  )
  for (const push of moved) {
    const cartItems = push.sale.cartItems.map((line) => asSaved(line, saved, ticketId))
    updatePush(push, { saleId: ticketId, sale: { ...push.sale, cartItems } })
  }
  return () => {
    moveSplit((line) => line)
    for (const push of moved) updatePush(push, { saleId, sale: push.sale })
  }
}
