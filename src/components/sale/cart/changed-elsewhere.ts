import type { POSCart } from '@/services/domain/cart/cart-store'
import { lineKey, listAddedQuantities } from '@/services/domain/ticket-service/line-comparison'
import { formatMoney } from '@/store/format-currency'
import type { TicketWithItems } from '@/types/ticket'
import { toCents } from '@/utils/money'

/** What other registers have done to the ticket since the cart took it up. */
export function describeChangeElsewhere(ticket: TicketWithItems, cart: POSCart): string {
  const { items, originalTicketSnapshot: loaded, originalTicketFields, currentTicketName } = cart
  const nameOf = (line: (typeof loaded)[number]) =>
    items.find((inCart) => lineKey(inCart) === lineKey(line))?.name ?? 'item'
  const discount = ticket.discount_amount ?? 0
  const isDiscounted = toCents(discount) !== toCents(originalTicketFields?.discount_amount ?? 0)
  const changes = [
    ...listAddedQuantities(loaded, ticket.items).map((line) => `${line.quantity} × ${line.item_name} more`),
    ...listAddedQuantities(ticket.items, loaded).map((line) => `${line.quantity} × ${nameOf(line)} less`),
    ...(isDiscounted ? [`a discount of ${formatMoney(discount)}`] : []),
  ]
  const name = currentTicketName ? `"${currentTicketName}"` : 'this ticket'
  return `Another register has changed ${name}: ${changes.join(', ') || 'a note or a price'}.`
}
