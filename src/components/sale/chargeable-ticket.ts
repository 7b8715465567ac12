import { confirm } from '@/components/ui/confirm'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { Ticket, TicketWithItems } from '@/types/ticket'
import { withTimeLimit } from '@/utils/time'

/** A guest is waiting: after this, what the register knows is taken. */
const PATIENCE_MS = 2000

/** Another register may have charged it, or added a round. Null when there is no answer in time. */
export function findTicketBeforePayment(id: string): Promise<TicketWithItems | null> {
  const reading = ticketService.findLatestTicket(id).catch((error) => {
    console.warn('The ticket could not be read before its payment:', error)
    return null
  })
  return withTimeLimit(reading, PATIENCE_MS, () => null)
}

/** Null for a ticket that can still be charged. What was merged is still owed: with another ticket. */
export function findClosureNotice({
  status,
  void_reason_code,
}: Pick<Ticket, 'status' | 'void_reason_code'>): { title: string; message: string } | null {
  if (status === 'completed')
    return { title: 'Already completed', message: 'This ticket has already been charged.' }
  if (!ticketService.isVoidedStatus(status)) return null
  return void_reason_code === 'merged'
    ? { title: 'Ticket merged', message: 'This ticket has been merged into another one.' }
    : { title: 'Ticket voided', message: 'This ticket has been voided.' }
}

/** What a split has taken is recorded where it was begun, once that is finished. */
export async function mayChargeWhole({ id, part_paid }: TicketWithItems): Promise<boolean> {
  const { ctx, results } = useSplitPaymentStore.getState()
  const isOwnSplit = results.length > 0 && findTicketIdOf(ctx?.cartItems) === id
  if (!part_paid || isOwnSplit) return true
  return confirm({
    title: 'Partly paid',
    message: `${formatMoney(part_paid)} was taken for this ticket on another register, where its split payment is not finished. Charge the whole ticket here all the same?`,
    confirmText: 'Charge',
  })
}

/** Answers whether the ticket is paid or voided, and tells the cashier so. */
export function refuseIfClosed(ticket: TicketWithItems): boolean {
  const notice = findClosureNotice(ticket)
  if (notice) showAlert(notice.title, notice.message)
  return notice !== null
}
