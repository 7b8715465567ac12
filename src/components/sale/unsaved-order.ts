import { confirm } from '@/components/ui/confirm'
import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'

/** False for a ticket that is unchanged since it was loaded. */
export const holdsUnsavedLines = ({ items, currentTicketId, originalTicketSnapshot }: POSCart): boolean =>
  items.length > 0 && (!currentTicketId || haveTicketItemsChanged(originalTicketSnapshot, items))

/**
 * Asks before unsaved lines are lost. False when the cart must stay. Otherwise returns a function to call right before
 * the cart is filled or emptied: it returns false if something was rung up meanwhile.
 */
export async function mayReplaceCart(cart: CartStore): Promise<false | (() => boolean)> {
  const sale = cart.getState()
  const mayStill = () => cart.getState().items === sale.items || !holdsUnsavedLines(cart.getState())
  if (!holdsUnsavedLines(sale)) return mayStill
  const { currentTicketId, currentTicketName: name } = sale
  const isAgreed = await confirm({
    title: 'Unsaved order',
    message: currentTicketId
      ? `The cart holds changes of ${name ? `ticket "${name}"` : 'a ticket'} that are not saved. They are lost if you go on.`
      : 'The cart holds an order that is neither saved nor paid. It is lost if you go on.',
    confirmText: 'Drop it',
    cancelText: 'Keep it',
    isDestructive: true,
  })
  return isAgreed && mayStill
}
