import { addedLinesOf, beginOtherOrder } from '@/services/app/closed-ticket'
import type { TicketRequest } from '@/services/app/cart-tickets'
import { findSaleId } from '@/services/app/checkout/pushes/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { linesBeyond } from '@/services/domain/cart/cart-line'
import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import { paidAmountOf } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

const listOf = (lines: readonly CartLine[]) =>
  lines.map(({ quantity, name }) => `${quantity} × ${name}`).join(', ')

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
  return new Promise((resolve) =>
    showAlert(
      'Whose order is this?',
      `${ticket} is still in the cart. Does it move to "${request.name}" with what was added (${listOf(added)}), or is that a new order? The ticket then stays as it was.`,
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

/**
 * A sale that is paid in part stays in the cart when its payment sheet is closed, and the next customer's order is rung up
 * on it. That one is then charged alone, and the split waits. Answers what `charge` does where there is nothing to ask.
 */
export function settleNextCustomer(cart: CartStore, charge: () => unknown): unknown {
  const { items, currentTicketName, selectedCustomer, startOverWith } = cart.getState()
  const split = findSplitOfSale(findSaleId(items))
  const added = split?.results.length ? linesBeyond(items, split.ctx?.cartItems ?? []) : []
  if (!split || added.length === 0) return charge()
  const sale = currentTicketName ? `"${currentTicketName}"` : 'the sale in the cart'
  showAlert(
    'Whose order is this?',
    `${formatMoney(paidAmountOf(split))} has been taken for ${sale}, which is not finished. Is what was added since then (${listOf(added)}) the next customer's order, or of the same one?`,
    [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Same customer', onPress: charge },
      {
        text: 'Next customer',
        onPress() {
          startOverWith(added)
          if (selectedCustomer?.id === split.ctx?.customerId) cart.getState().setSelectedCustomer(null)
          charge()
        },
      },
    ],
  )
}
