import { beginOtherOrder } from '@/services/app/closed-ticket'
import type { TicketRequest } from '@/services/app/cart-tickets'
import { describeAsked, findSaleId, listOpenRequests } from '@/services/app/checkout/phone-requests/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { showToast } from '@/services/domain/app-functions'
import { linesBeyond } from '@/services/domain/cart/cart-line'
import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import { paidAmountOf } from '@/store/useSplitPaymentStore'
import type { PaymentContext } from '@/types/cart'
import type { TicketLineInput } from '@/types/ticket'

export const listOf = (lines: readonly Pick<TicketLineInput, 'quantity' | 'name' | 'item_name'>[]) =>
  lines.map(({ quantity, name, item_name }) => `${quantity} × ${name ?? item_name}`).join(', ')

/** Without a table, the name says who sits where. */
function isElsewhere(sale: POSCart, { name, tableId }: TicketRequest): boolean {
  const { currentTicketTableId: from, currentTicketName: ticketName } = sale
  return tableId ? tableId !== from : ticketName !== null && ticketName !== name
}

/**
 * A save with new dishes and another table at once: either the guests have moved, or the next guests' order was rung
 * up on a ticket still in the cart. Asks which. For a new order, the cart is left with the added lines and no ticket.
 * Without a ticket, the order may have been rung up on an earlier sale. False when the save is to wait.
 */
export function settleWhoseOrder(cart: CartStore, request: TicketRequest): Promise<boolean> {
  if (isElsewhere(cart.getState(), request)) letEmptiedTicketGo(cart)
  const sale = cart.getState()
  if (!sale.currentTicketId)
    return new Promise((resolve) =>
      settleNextCustomer(
        cart,
        () => resolve(true),
        () => resolve(false),
      ),
    )
  const split = findSplitOfSale(sale.currentTicketId)
  // What is in a bill that is partly paid belongs to its guests.
  const added = linesBeyond(sale.items, (split?.results.length && split.ctx?.cartItems) || [])
  if (added.length === 0 || !isElsewhere(sale, request)) return Promise.resolve(true)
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
            beginOtherOrder(cart, added)
            resolve(true)
          },
        },
      ],
    ),
  )
}

/**
 * If all lines of a ticket are taken off, the cart looks empty, and the next order may be rung up on it. Charged or
 * saved for another table, that order has nothing to do with the ticket, which stays as it was.
 */
function letEmptiedTicketGo(cart: CartStore): void {
  const { items, originalTicketSnapshot, currentTicketName } = cart.getState()
  if (originalTicketSnapshot.length === 0 || items.some((line) => line.ticketLine || line.takenOff)) return
  beginOtherOrder(cart)
  const ticket = currentTicketName ? `"${currentTicketName}"` : 'The ticket'
  showToast(`${ticket} stays open as it was. Void it if its guest has paid now.`, true)
}

/**
 * A partly paid sale, one that a phone was asked to pay, or a ticket whose guests were asked, stays in the cart when the
 * payment sheet is closed. Lines added since may be the next customer's. Asks, and then leaves those alone in the cart
 * while the other sale waits. If there is nothing to ask, returns what `goOn` returns.
 */
export function settleNextCustomer(cart: CartStore, goOn: () => unknown, cancel?: () => void): unknown {
  letEmptiedTicketGo(cart)
  const sale = cart.getState()
  const { items, ofOneCustomer, currentTicketName, originalTicketFields: fields } = sale
  const split = findSplitOfSale(findSaleId(items))
  const partPaid = split?.results.length ? split : null
  // The latest one: a phone may have been asked again after the same customer had added something.
  const asked = listOpenRequests(items).slice(-1)
  const ticket: PaymentContext | null = ofOneCustomer &&
    fields && { customerId: fields.customer_id ?? undefined, discount: fields.discount_amount }
  const earlier = partPaid?.ctx ?? asked[0]?.sale ?? ticket
  // Also what was added before the last answer: once out of the cart, only the earlier sale is still to be found.
  const added = linesBeyond(items, earlier?.cartItems ?? [])
  const isAnswered = linesBeyond(items, ofOneCustomer ?? []).length === 0
  if (!earlier || added.length === 0 || isAnswered) return goOn()
  const name = currentTicketName ? `"${currentTicketName}"` : 'an earlier sale'
  const happened = partPaid
    ? `${formatMoney(paidAmountOf(partPaid))} has been taken for ${name}, which is not finished.`
    : describeAsked(asked) || `Payment was asked for ${name}, which is still in the cart.`

  showAlert(
    'Whose order is this?',
    `${happened} Is what was added since then (${listOf(added)}) the next customer's order, or of the same one?`,
    [
      { text: 'Cancel', style: 'cancel', onPress: cancel },
      {
        text: 'Same customer',
        onPress() {
          cart.setState({ ofOneCustomer: items })
          goOn()
        },
      },
      {
        text: 'Next customer',
        onPress() {
          sale.startOverWith(added, earlier)
          if (sale.selectedCustomer?.id === earlier.customerId) cart.getState().setSelectedCustomer(null)
          goOn()
        },
      },
    ],
  )
}
