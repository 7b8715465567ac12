import { showToast } from '@/services/domain/app-functions'
import { type ComparedLine, listAddedQuantities } from '@/services/domain/ticket-service/line-comparison'
import { formatMoney } from '@/store/format-currency'
import type { TicketWithItems } from '@/types/ticket'
import { toCents } from '@/utils/money'

type NamedLine = ComparedLine & { item_name: string }

/** A ticket as this register has read it. */
interface ReadTicket {
  ticket_name?: string | null
  discount_amount?: number | null
  items: readonly NamedLine[]
}

const listBeyond = (lines: readonly NamedLine[], others: readonly NamedLine[], word: string) =>
  listAddedQuantities(others, lines).map((line) => `${line.quantity} × ${line.item_name} ${word}`)

/** What other registers have done to the ticket since it was `read` here. */
export function describeChangeElsewhere(read: ReadTicket, ticket: TicketWithItems): string {
  const discount = ticket.discount_amount ?? 0
  const isDiscounted = toCents(discount) !== toCents(read.discount_amount ?? 0)
  const changes = [
    ...listBeyond(ticket.items, read.items, 'more'),
    ...listBeyond(read.items, ticket.items, 'less'),
    ...(isDiscounted ? [discount ? `a discount of ${formatMoney(discount)}` : 'no discount'] : []),
  ]
  const name = read.ticket_name ? `"${read.ticket_name}"` : 'this ticket'
  return `Another register has changed ${name}: ${changes.join(', ') || 'a note or a price'}.`
}

/** For a payment that begins with other lines than the cashier has read out. Long enough to be read. */
export const tellChangeElsewhere = (read: ReadTicket, ticket: TicketWithItems, total: number) =>
  showToast(`${describeChangeElsewhere(read, ticket)} It now comes to ${formatMoney(total)}.`, true)
