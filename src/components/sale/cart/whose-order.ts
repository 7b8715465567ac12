import { addedLinesOf, beginOtherOrder } from '@/services/app/closed-ticket'
import type { TicketRequest } from '@/services/app/cart-tickets'
import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'
import { showAlert } from '@/services/platform/device/alert'

/** Without tables, the name says who sits where. */
function isElsewhere(sale: POSCart, { name, tableId = null }: TicketRequest): boolean {
  const { currentTicketTableId: from, currentTicketName: known } = sale
  return tableId !== from || (!from && known !== null && known !== name)
}

/**
 * New dishes and another table at once: either the guests have moved, or the next ones' order was rung up on a ticket that
 * was still in the cart. For the latter, the cart then holds what was added, and no ticket. False when it is not to be
 * saved yet.
 */
export function settleWhoseOrder(cart: CartStore, request: TicketRequest): Promise<boolean> {
  const sale = cart.getState()
  const added = addedLinesOf(sale.items)
  // After a save without an answer, the added dishes may be on the ticket already.
  const isClear = !sale.currentTicketId || sale.unansweredSaveIds.length > 0 || added.length === 0
  if (isClear || !isElsewhere(sale, request)) return Promise.resolve(true)
  const ticket = sale.currentTicketName ? `"${sale.currentTicketName}"` : 'An open ticket'
  const list = added.map((line) => `${line.quantity} × ${line.name}`).join(', ')
  return new Promise((resolve) =>
    showAlert(
      'Whose order is this?',
      `${ticket} is still in the cart. Does it move to "${request.name}" with what was added (${list}), or is that a new order? The ticket then stays as it was.`,
      [
        { text: 'Cancel', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Move ticket', onPress: () => resolve(true) },
        {
          text: 'New order',
          onPress() {
            beginOtherOrder(cart)
            resolve(true)
          },
        },
      ],
    ),
  )
}
