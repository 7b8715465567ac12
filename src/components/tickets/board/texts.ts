import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'
import type { CartLineModifier } from '@/types/cart'
import type { TeamMember } from '@/types/team'
import type { Ticket, TicketLine } from '@/types/ticket'

type Money = (amount: number) => string

export const NO_MATCHING_LINES = 'No items match the selected departments.'

/** Beside a total that counts them: this device shows some departments only. */
export const hiddenLinesText = (count: number) =>
  `${count === 1 ? '1 item' : `${count} items`} of other departments not shown`

export const orderNumberOf = ({ id }: Ticket) => `Order #${id.slice(0, 6)}`

/** On the board, where the guest comes first. */
export const ticketTitle = (ticket: Ticket) =>
  ticket.customer_name || ticket.ticket_name || orderNumberOf(ticket)

/** Below a title that names the guest: whoever serves looks for the table. */
export const ticketSubtitle = ({ customer_name, ticket_name }: Ticket) =>
  (customer_name && ticket_name !== customer_name && ticket_name) || undefined

/** For the kitchen and in questions, where the table comes first. */
export const ticketName = (ticket: Ticket) => ticket.ticket_name || ticketTitle(ticket)

export const formatDisplayTicketId = ({ ticket_code, id }: Pick<Ticket, 'ticket_code' | 'id'>) =>
  formatTicketCodeForDisplay(ticket_code, id)

export const formatItemUnitPrice = ({ price_per_unit, quantity }: TicketLine, money: Money) =>
  `${money(price_per_unit)}${quantity > 1 ? ' each' : ''}`

export const formatModifierLabel = ({ type, name, price }: CartLineModifier, money: Money) =>
  `${type === 'modifier' ? '−' : '+'} ${name}${price ? ` (${money(price)})` : ''}`

export const teamMemberDisplayName = ({ preferred_name, last_name }: TeamMember) =>
  [preferred_name?.trim(), last_name?.trim()].filter(Boolean).join(' ') || 'Team member'
