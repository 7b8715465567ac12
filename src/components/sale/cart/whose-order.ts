import { addedLinesOf, beginOtherOrder } from '@/services/app/closed-ticket'
import type { TicketRequest } from '@/services/app/cart-tickets'
import { TicketActionOverrideRequiredError } from '@/services/app/ticket-action-guard'
import { findSaleId } from '@/services/app/checkout/pushes/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { joinLines, linesBeyond, repriced } from '@/services/domain/cart/cart-line'
import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import { paidAmountOf } from '@/store/useSplitPaymentStore'
import type { CartLine, SaleTerms } from '@/types/cart'
import { isEqualJson } from '@/utils/is-equal-json'

export const listOf = (lines: readonly CartLine[]) =>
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

/** Of the next customer is what was set since the save: the rest was the earlier order's. */
function termsSince(now: SaleTerms, tried: SaleTerms): SaleTerms {
  const { selectedCustomer, customerNote, discount } = now
  return {
    selectedCustomer: selectedCustomer?.id === tried.selectedCustomer?.id ? null : selectedCustomer,
    customerNote: customerNote === tried.customerNote ? '' : customerNote,
    discount: isEqualJson(discount, tried.discount) ? null : discount,
  }
}

/**
 * What a save without an answer held may be nowhere yet: it is saved where it belongs, and the cart goes on with what was
 * rung up since. False when that fails: the cart is then as it was. What is rung up meanwhile stays either way.
 */
async function saveTriedOrder(cart: CartStore, added: CartLine[], save: SaveOrder): Promise<boolean> {
  const held = cart.getState()
  const { items, setContents, currentTicketName, currentTicketTableId } = held
  const tried: SaleTerms = held.tried ?? held
  setContents(
    items.flatMap((line) =>
      line.triedQuantity ? repriced({ ...line, quantity: Math.min(line.quantity, line.triedQuantity) }) : [],
    ),
    tried,
  )
  const sent = cart.getState().items
  let isSaved = false
  try {
    isSaved = await save({ name: currentTicketName ?? '', tableId: currentTicketTableId })
  } finally {
    // It may also have thrown, to ask for a manager's PIN.
    const { currentTicketId, items: left, startOverWith } = cart.getState()
    // Another ticket was taken up meanwhile, in place of all that the cart held.
    if (currentTicketId && currentTicketId !== held.currentTicketId) {
      isSaved = false
      showAlert('Not in the cart', `Another ticket was opened meanwhile. Ring up again: ${listOf(added)}.`)
    } else if (isSaved) {
      startOverWith(joinLines(added, left))
      setContents(cart.getState().items, termsSince(held, tried))
    } else setContents(joinLines(items, linesBeyond(left, sent)), held)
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

/** Empty unless the cart still holds what an earlier customer ordered and has not paid. */
const addedSinceLeft = (sale: POSCart) =>
  sale.wasAskedToPay || sale.unansweredSaveIds.length > 0 ? addedSinceSaved(sale) : []

/**
 * A sale that is paid in part, a ticket whose guests were asked to pay and an order whose save got no answer stay in the
 * cart when their sheet is closed, and the next customer's order is rung up on them. That one is then charged alone, and
 * the other waits. Answers what `charge` does where there is nothing to ask.
 */
export function settleNextCustomer(cart: CartStore, charge: () => unknown, save: SaveOrder): unknown {
  const sale = cart.getState()
  const { items, currentTicketName, originalTicketFields, selectedCustomer, startOverWith } = sale
  const split = findSplitOfSale(findSaleId(items))
  const partPaid = split?.results.length ? split : null
  const isUnsaved = !partPaid && sale.unansweredSaveIds.length > 0
  const added = partPaid ? linesBeyond(items, partPaid.ctx?.cartItems ?? []) : addedSinceLeft(sale)
  if (added.length === 0) return charge()
  const name = currentTicketName ? `"${currentTicketName}"` : 'an earlier sale'
  const happened = partPaid
    ? `${formatMoney(paidAmountOf(partPaid))} has been taken for ${name}, which is not finished.`
    : isUnsaved
      ? `${name} could not be saved, and is still in the cart.`
      : `Payment was asked for ${name}, which is still in the cart.`
  const customerId = partPaid ? partPaid.ctx?.customerId : originalTicketFields?.customer_id

  async function saveAndCharge() {
    try {
      if (await saveTriedOrder(cart, added, save)) charge()
    } catch (error) {
      if (!(error instanceof TicketActionOverrideRequiredError)) throw error
      showAlert(
        'Manager approval required',
        `The bill of ${name} has been printed. Send the new order to a ticket of its own: ${name} is then saved first, with a manager's PIN.`,
      )
    }
  }

  showAlert(
    'Whose order is this?',
    `${happened} Is what was added since then (${listOf(added)}) the next customer's order, or of the same one?`,
    [
      { text: 'Cancel', style: 'cancel' },
      {
        text: 'Same customer',
        onPress() {
          cart.setState(({ items: lines }) => ({
            wasAskedToPay: false,
            // Asked once.
            items: isUnsaved ? lines.map((line) => ({ ...line, triedQuantity: line.quantity })) : lines,
          }))
          charge()
        },
      },
      {
        text: 'Next customer',
        onPress() {
          if (isUnsaved) return void saveAndCharge()
          startOverWith(added)
          if (selectedCustomer?.id === customerId) cart.getState().setSelectedCustomer(null)
          charge()
        },
      },
    ],
  )
}
