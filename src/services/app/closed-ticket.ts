import type { CartStore } from '@/services/domain/cart/cart-store'
import { linesBeyond } from '@/services/domain/cart/cart-line'
import { showAlert } from '@/services/platform/device/alert'
import type { CartLine } from '@/types/cart'

/** What was added to the ticket in the cart, as lines of a new order. */
export function addedLinesOf(items: readonly CartLine[]): CartLine[] {
  const loaded = items.map((line) => ({ ...line, quantity: line.ticketLine?.quantity ?? 0 }))
  return linesBeyond(items, loaded)
}

/** Makes what was added to the ticket in the cart the order of other guests, without the ticket's customer. */
export function beginOtherOrder(cart: CartStore, added = addedLinesOf(cart.getState().items)): void {
  const { selectedCustomer, originalTicketFields, startOverWith } = cart.getState()
  startOverWith(added, { discount: originalTicketFields?.discount_amount })
  if (selectedCustomer?.id === originalTicketFields?.customer_id) cart.getState().setSelectedCustomer(null)
}

const TITLES = { paid: 'Already completed', voided: 'Ticket voided', merged: 'Ticket merged' }

/**
 * The ticket in the cart was paid, voided or merged elsewhere, so nothing can be added to it any more. Asks whether what
 * was added here goes on as a new order, which the cart then holds. False when the cart is left as it is.
 */
export function offerNewOrder(cart: CartStore, outcome: keyof typeof TITLES = 'paid'): Promise<boolean> {
  const { items, currentTicketName, selectedCustomer } = cart.getState()
  const added = addedLinesOf(items)
  const name = currentTicketName ? `"${currentTicketName}"` : 'This ticket'
  const title = TITLES[outcome]
  const happened = `${name} has been ${outcome} on another register.`
  if (added.length === 0) {
    showAlert(title, happened)
    return Promise.resolve(false)
  }
  const list = added.map((line) => `${line.quantity} × ${line.name}`).join(', ')
  return new Promise((resolve) =>
    showAlert(title, `${happened} Keep what you have added as a new ticket? ${list}`, [
      { text: 'Cancel', style: 'cancel', onPress: () => resolve(false) },
      {
        text: 'New ticket',
        onPress() {
          cart.getState().startOverWith(added)
          cart.getState().setSelectedCustomer(selectedCustomer as never)
          resolve(true)
        },
      },
    ]),
  )
}
