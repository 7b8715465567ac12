import { showAlert } from '@/services/platform/device/alert'
import type { TicketAnswer, TicketBundle } from '@/types/ticket'
import { formatMoney } from '@/store/format-currency'

// What other registers did to a ticket meanwhile, in words for whoever stands at this one

export type TicketNotice = [title: string, message: string]

const nameOf = ({ ticket }: TicketBundle) => `"${ticket.ticket_name || ticket.ticket_code || 'Ticket'}"`

const list = ({ items }: TicketBundle) =>
  items.map(({ quantity, item_name }) => `${quantity} × ${item_name ?? 'Item'}`).join(', ')

/** After a change that was made without a network, and a ticket that was closed before it arrived. */
export const noticeOfLateLines = (answer: TicketAnswer & { moved_to: TicketBundle }): TicketNotice => [
  'Ticket closed elsewhere',
  `${nameOf(answer)} was ${answer.ticket.status === 'completed' ? 'paid' : 'closed'} on another register. What was added here is on a new ticket of the same name: ${list(answer.moved_to)}.`,
]

export const noticeOfUnseenLines = (answer: TicketAnswer & { moved_to: TicketBundle }): TicketNotice => [
  'Not all was paid',
  `While ${nameOf(answer)} was being closed here, another register added to it. This is on a new ticket of the same name: ${list(answer.moved_to)}.`,
]

export const noticeOfSecondPayment = (answer: TicketAnswer, amount?: number | null): TicketNotice => [
  'Paid Twice',
  `${nameOf(answer)} was paid on another register already. Give ${amount ? formatMoney(amount) : 'this payment'} back: it stands among the transactions as "Paid Twice" and counts in no sum.`,
]

export const noticeOfRefusal = (name: string | null, reason: string): TicketNotice => [
  'Ticket not changed',
  `What was done here to ${name ? `"${name}"` : 'a ticket'} could not be stored: ${reason}.`,
]

export const tellNotices = (notices: readonly TicketNotice[]): void =>
  notices.forEach((notice) => showAlert(...notice))
