import { confirm } from '@/components/ui/confirm'
import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'

/** A ticket that is in the cart as it was loaded is safe. */
const holdsUnsavedLines = ({ items, currentTicketId, originalTicketSnapshot }: POSCart): boolean =>
  items.length > 0 && (!currentTicketId || haveTicketItemsChanged(originalTicketSnapshot, items))

/** Asks before lines are lost that are saved nowhere but in the cart. True when the cart may be filled or emptied. */
export async function mayReplaceCart(cart: CartStore): Promise<boolean> {
  const sale = cart.getState()
  if (!holdsUnsavedLines(sale)) return true
  const { currentTicketId, currentTicketName: name } = sale
  return confirm({
    title: 'Unsaved order',
    message: currentTicketId
      ? `The cart holds changes of ${name ? `ticket "${name}"` : 'a ticket'} that are not saved. They are lost if you go on.`
      : 'The cart holds an order that is neither saved nor paid. It is lost if you go on.',
    confirmText: 'Drop it',
    cancelText: 'Keep it',
    isDestructive: true,
  })
}
