import { addedLinesOf, beginOtherOrder } from '@/services/app/closed-ticket'
import type { TicketRequest } from '@/services/app/cart-tickets'
import { findSaleId } from '@/services/app/checkout/pushes/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { linesBeyond, repriced } from '@/services/domain/cart/cart-line'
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

/** After a save without an answer, what it held may be on the ticket already. */
function addedSinceSaved({ currentTicketId, unansweredSaveIds, items }: POSCart): CartLine[] {
  if (unansweredSaveIds.length > 0)
    return linesBeyond(
      items,
      items.map((line) => ({ ...line, quantity: line.triedQuantity ?? 0 })),
    )
  return currentTicketId ? addedLinesOf(items) : []
}

/**
 * What a save without an answer held may be nowhere yet: it is saved where it belongs, and the cart goes on with what was
 * rung up since. False when that fails: the cart is then as it was.
 */
async function saveTriedOrder(cart: CartStore, added: CartLine[], save: SaveOrder): Promise<boolean> {
  const { items, setLines, startOverWith, currentTicketName, currentTicketTableId } = cart.getState()
  setLines(
    items.flatMap((line) =>
      line.triedQuantity ? repriced({ ...line, quantity: Math.min(line.quantity, line.triedQuantity) }) : [],
    ),
  )
  let isSaved = false
  try {
    isSaved = await save({ name: currentTicketName ?? '', tableId: currentTicketTableId })
  } finally {
    // It may also have thrown, to ask for a manager's PIN.
    if (isSaved) startOverWith([...added, ...cart.getState().items])
    else setLines(items)
  }
  return isSaved
}

type SaveOrder = (place: Pick<TicketRequest, 'name' | 'tableId'>) => Promise<boolean>

/**
 * New dishes and another table at once: either the guests have moved, or the next ones' order was rung up on a ticket that
 * was still in the cart. For the latter, the cart then holds what was added, and no ticket. False when it is not to be
 * saved yet.
 */
export function settleWhoseOrder(cart: CartStore, request: TicketRequest, save: SaveOrder): Promise<boolean> {
  const sale = cart.getState()
  const added = addedSinceSaved(sale)
  if (added.length === 0 || !isElsewhere(sale, request)) return Promise.resolve(true)
  const ticket = sale.currentTicketName ? `"${sale.currentTicketName}"` : 'An open ticket'
  return new Promise((resolve) =>
    showAlert(
      'Whose order is this?',
      `${ticket} is still in the cart. Does it move to "${request.name}" with what was added (${listOf(added)}), or is that a new order? The ticket then stays ${sale.unansweredSaveIds.length > 0 ? 'where it is' : 'as it was'}.`,
      [
        { text: 'Cancel', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Move ticket', onPress: () => resolve(true) },
        {
          text: 'New order',
          onPress() {
            if (sale.unansweredSaveIds.length > 0) return resolve(saveTriedOrder(cart, added, save))
            beginOtherOrder(cart)
            resolve(true)
          },
        },
      ],
    ),
  )
}

/** After a save without an answer, the added dishes may be on the ticket already. */
const addedSinceAsked = ({ wasAskedToPay, unansweredSaveIds, items }: POSCart) =>
  wasAskedToPay && unansweredSaveIds.length === 0 ? addedLinesOf(items) : []

/**
 * A sale that is paid in part, or a ticket whose guests were asked to pay, stays in the cart when its payment sheet is
 * closed, and the next customer's order is rung up on it. That one is then charged alone, and the other waits. Answers what
 * `charge` does where there is nothing to ask.
 */
export function settleNextCustomer(cart: CartStore, charge: () => unknown): unknown {
  const { items, currentTicketName, originalTicketFields, selectedCustomer, startOverWith } = cart.getState()
  const split = findSplitOfSale(findSaleId(items))
  const partPaid = split?.results.length ? split : null
  const added = partPaid
    ? linesBeyond(items, partPaid.ctx?.cartItems ?? [])
    : addedSinceAsked(cart.getState())
  if (added.length === 0) return charge()
  const sale = currentTicketName ? `"${currentTicketName}"` : 'an earlier sale'
  const happened = partPaid
    ? `${formatMoney(paidAmountOf(partPaid))} has been taken for ${sale}, which is not finished.`
    : `Payment was asked for ${sale}, which is still in the cart.`
  const customerId = partPaid ? partPaid.ctx?.customerId : originalTicketFields?.customer_id
  showAlert(
    'Whose order is this?',
    `${happened} Is what was added since then (${listOf(added)}) the next customer's order, or of the same one?`,
    [
      { text: 'Cancel', style: 'cancel' },
      {
        text: 'Same customer',
        onPress() {
          cart.setState({ wasAskedToPay: false })
          charge()
        },
      },
      {
        text: 'Next customer',
        onPress() {
          startOverWith(added)
          if (selectedCustomer?.id === customerId) cart.getState().setSelectedCustomer(null)
          charge()
        },
      },
    ],
  )
}
