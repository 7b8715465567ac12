import { getOfflineTicketById } from '@/services/domain/ticket-service/offline-reads'
import { ticketNameOf } from '@/services/domain/ticket-service/ticket-code'
import { formatMoney } from '@/store/format-currency'
import type { CartLine, SplitPartResult } from '@/types/cart'
import { maskPhone } from '@/utils/mask-phone'

import { findTicketIdOf } from './ticket-payment'

// A message about a payment may come up while the next customer is served. So it names its sale.

export const describePayment = ({
  amount,
  paymentType,
  phone,
}: Pick<SplitPartResult, 'amount' | 'paymentType' | 'phone'>): string =>
  `${formatMoney(amount)} by ${paymentType}${phone ? ` (${maskPhone(phone)})` : ''}`

/** Whose payment it is: the ticket, for a waiter who serves several, or else the goods. */
export async function nameSale(lines: readonly CartLine[] = []): Promise<string> {
  const ticketId = findTicketIdOf(lines)
  const ticket = ticketId && (await getOfflineTicketById(ticketId))
  const nameOnLine = lines.find(({ ticketName }) => ticketName)?.ticketName
  const name = ticket ? ticketNameOf(ticket) : nameOnLine
  if (name) return name
  const [first, ...others] = lines
  if (!first) return 'Sale'
  return `${first.quantity} × ${first.name}${others.length > 0 ? ` and ${others.length} more` : ''}`
}

const MOST_IN_TITLE = 30

/** In a hurry, only the title is read. */
export function titleFor(whose: string, title: string): string {
  const isLong = whose.length > MOST_IN_TITLE
  return `${isLong ? `${whose.slice(0, MOST_IN_TITLE - 1).trimEnd()}…` : whose}: ${title}`
}
