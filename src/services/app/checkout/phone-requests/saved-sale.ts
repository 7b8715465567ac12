import { shareALine } from '@/services/domain/cart/cart-line'
import { snapshotOf, ticketLineIdOf } from '@/services/domain/cart/ticket-lines'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { findSplitOfSale } from '../split-of-sale'
import { findSaleId } from './sale-id'
import { isRequestFor, listPhoneRequests, updatePhoneRequest } from './stored-requests'

// A sale may be saved as a ticket while a phone is asked to pay for it. The phone then pays the ticket: otherwise that
// would be charged again.

const lastTurns = new Map<string | null, Promise<unknown>>()

/** A phone may pay the sale while it is being saved as a ticket. So both work on it one after the other. */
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
  const savedLine = saved.find((other) => shareALine([line], [other]))
  const paid = { ...line, ticketId, takenOff: undefined }
  if (!savedLine) return paid
  const quantity = Math.min(line.quantity, savedLine.quantity)
  const [snapshot] = snapshotOf([{ ...line, ticketLine: undefined, quantity }])
  const { status } = line.ticketLine ?? {}
  return { ...paid, ticketLine: { ...snapshot!, id: ticketLineIdOf(ticketId, line), status } }
}

/**
 * Makes the phones that were asked for these lines pay them on the ticket, and leave the rest of it open. Call it
 * before the save: the app may end before the answer. Returns the function that undoes it when the save is refused.
 */
export function moveRequestsToTicket(saved: readonly CartLine[], ticketId: string): () => void {
  const saleId = findSaleId(saved)
  const split = findSplitOfSale(saleId)
  const moveSplit = (edit: (line: CartLine) => CartLine) =>
    split &&
    useSplitPaymentStore
      .getState()
      .changeLines((split.ctx?.cartItems ?? []).map(edit), split.checkoutSessionId)
  moveSplit((line) => asSaved(line, saved, ticketId))
  const moved = listPhoneRequests().filter(
    (request) => isRequestFor(request, saleId) && shareALine(request.sale.cartItems, saved),
  )
  for (const request of moved) {
    const cartItems = request.sale.cartItems.map((line) => asSaved(line, saved, ticketId))
    updatePhoneRequest(request, { saleId: ticketId, sale: { ...request.sale, cartItems } })
  }
  return () => {
    moveSplit((line) => line)
    for (const request of moved) updatePhoneRequest(request, { saleId, sale: request.sale })
  }
}
