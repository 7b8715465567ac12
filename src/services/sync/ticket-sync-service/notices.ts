import { titleFor } from '@/services/domain/cart/whose-payment'
import { getCachedTicketById } from '@/services/domain/ticket-service/offline-reads'
import { ticketNameOf } from '@/services/domain/ticket-service/ticket-code'
import { showAlert } from '@/services/platform/device/alert'
import { tellUntilRead } from '@/services/platform/unread-notices'
import type { TicketAnswer, TicketBundle } from '@/types/ticket'
import { formatMoney } from '@/store/format-currency'

// What other registers did to a ticket meanwhile, in words for whoever stands at this one

export type TicketNotice = [title: string, message: string]

const nameOf = ({ ticket }: TicketBundle) => `"${ticketNameOf(ticket)}"`
const titleOf = ({ ticket }: TicketBundle, title: string) => titleFor(ticketNameOf(ticket), title)

/** The backend answers lines without item names. The read cache has them. */
async function list({ ticket, items }: TicketBundle): Promise<string> {
  const lines = (await getCachedTicketById(ticket.id))?.items ?? items
  return lines.map(({ quantity, item_name }) => `${quantity} × ${item_name ?? 'Item'}`).join(', ')
}

/** For a change made offline, whose ticket was closed or merged before it arrived. */
export async function noticeOfLateLines(answer: TicketAnswer, hasAdded: boolean): Promise<TicketNotice> {
  const { ticket, moved_to } = answer
  if (moved_to && ticket.void_reason_code === 'merged')
    return [
      titleOf(answer, 'Ticket merged'),
      `${nameOf(answer)} was merged into ${nameOf(moved_to)} on another register. What was changed here is there.`,
    ]
  const outcome = ticket.status === 'completed' ? 'paid' : 'closed'
  const where = moved_to
    ? `is on a new ticket of the same name: ${await list(moved_to)}`
    : // The answer to the first try was lost, and with it which of both.
      `was ${outcome} too, or is on a new ticket of the same name`
  return [
    titleOf(answer, 'Ticket closed elsewhere'),
    `${nameOf(answer)} was ${outcome} on another register.${hasAdded ? ` What was added here ${where}.` : ''}`,
  ]
}

export const noticeOfUnseenLines = async (
  answer: TicketAnswer & { moved_to: TicketBundle },
): Promise<TicketNotice> => [
  titleOf(answer, 'Not all was paid'),
  `While ${nameOf(answer)} was being closed, something was added to it. This is on a new ticket of the same name: ${await list(answer.moved_to)}.`,
]

export async function noticeOfSecondPayment(
  answer: TicketAnswer,
  amount?: number | null,
): Promise<TicketNotice> {
  // Only a part was split off and paid there. The cashier must charge the rest, not just give the money back.
  const isOpen = answer.ticket.status === 'active'
  const rest = isOpen
    ? ` The rest is open, and has to be charged again: ${await list(answer)}.`
    : answer.moved_to &&
      ` On a new ticket of the same name, and still to be paid: ${await list(answer.moved_to)}.`
  return [
    titleOf(answer, 'Paid Twice'),
    `${isOpen ? 'Part of ' : ''}${nameOf(answer)} was paid on another register already. Give ${amount ? formatMoney(amount) : 'this payment'} back: it stands among the transactions as "Paid Twice" and counts in no sum.${rest ?? ''}`,
  ]
}

export const noticeOfRefusal = (name: string | null, reason: string): TicketNotice => [
  name ? titleFor(name, 'Ticket not changed') : 'Ticket not changed',
  `What was done here to ${name ? `"${name}"` : 'a ticket'} could not be stored: ${reason}.`,
]

export const tellNotices = (notices: readonly TicketNotice[]): void =>
  notices.forEach((notice) => tellUntilRead(showAlert, ...notice))
