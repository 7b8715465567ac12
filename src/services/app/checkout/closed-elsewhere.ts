import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { clientTxnIdOf } from '@/services/domain/payments/payment-record'
import { queryRecords } from '@/services/platform/database/records'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { listSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { Ticket } from '@/types/ticket'

import { findTicketInTime } from '../latest-ticket'
import { markRequestsSurplus, type TraceableRequest } from './phone-requests/stored-requests'
import { findSplitOfSale } from './split-of-sale'

/**
 * Another register has charged or voided a ticket of which a part was to be paid here. Nobody is asked for the rest any
 * more, and what was taken is to be given back.
 */
export function endSplitOfClosedTicket({ id, status }: Pick<Ticket, 'id' | 'status'>): void {
  const split = findSplitOfSale(id)
  if (!split || status === 'active' || status === 'scheduled') return
  const { checkoutSessionId: splitId } = split
  if (status === 'completed') markRequestsSurplus(id, splitId)
  useSplitPaymentStore
    .getState()
    .giveUp(undefined, splitId, `which was ${status === 'completed' ? 'charged' : 'closed'} meanwhile`)
  appEvents.emit('PAID_IN_BACKGROUND', id)
}

/** For changes that this register may have missed. */
export async function endSplitsOfClosedTickets(): Promise<void> {
  for (const { ctx } of listSplits()) {
    const ticketId = findTicketIdOf(ctx?.cartItems)
    const ticket = ticketId && (await findTicketInTime(ticketId))
    if (ticket) endSplitOfClosedTicket(ticket)
  }
}

/** Notes the second payment on the ticket: the register that was paid first may have the guest in front of it. */
export async function noteSecondPayment({ sale, reference }: TraceableRequest): Promise<void> {
  const ticketId = findTicketIdOf(sale.cartItems)
  if (!ticketId) return
  const tickets = () => supabase.from('saved_orders')
  const { data: ticket } = await tickets()
    .select('paid_by, paid_again_by')
    .eq('id', ticketId)
    .maybeSingle()
    .throwOnError()
  if (!ticket?.paid_by) return
  const isPaidHere = (await queryRecords('payments', 'client_txn_id = ?', [ticket.paid_by])).length > 0
  const paid_again_by = [...new Set([...ticket.paid_again_by, clientTxnIdOf(reference)])]
  if (!isPaidHere) await tickets().update({ paid_again_by }).eq('id', ticketId).throwOnError()
}
