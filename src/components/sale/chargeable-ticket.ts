import { confirm } from '@/components/ui/confirm'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { findTicketInTime } from '@/services/app/latest-ticket'
import { ticketService } from '@/services/domain/ticket-service'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import { paidAmountOf } from '@/store/useSplitPaymentStore'
import type { Ticket, TicketWithItems } from '@/types/ticket'
import { toCents } from '@/utils/money'

type Priced = {
  items: Parameters<typeof haveTicketItemsChanged>[0]
  discount_amount?: number | null
}

/** Whether the guests would get another bill. */
export const isOtherSale = (one: Priced, other: Priced): boolean =>
  haveTicketItemsChanged(one.items, other.items) ||
  toCents(one.discount_amount ?? 0) !== toCents(other.discount_amount ?? 0)

/** Null for a ticket that can still be charged. A merged ticket is still owed, as a part of another. */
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

const PART_PAID_QUESTIONS = {
  Charge: 'Charge the whole ticket here all the same?',
  Merge: 'Merge it all the same?',
  Split: 'Split it all the same?',
  Void: 'Void it all the same?',
}

const ownSplitOf = (ticketId: string) => {
  const split = findSplitOfSale(ticketId)
  return split && split.results.length > 0 ? split : null
}

const confirmPartPaid = (step: keyof typeof PART_PAID_QUESTIONS, paid: number, where: string) =>
  confirm({
    title: 'Partly paid',
    message: `${formatMoney(paid)} was taken for this ticket on ${where} register, where its split payment is not finished. ${PART_PAID_QUESTIONS[step]}`,
    confirmText: step,
  })

/** Asks if a part was paid at another register: that money is recorded only once the split is finished there. */
export const mayChargeWhole = async ({ id, part_paid }: TicketWithItems): Promise<boolean> =>
  !part_paid || ownSplitOf(id) !== null || confirmPartPaid('Charge', part_paid, 'another')

/** What was paid towards an open ticket, and at which register. */
export async function findPartPaid(ticket: TicketWithItems) {
  const ownSplit = ownSplitOf(ticket.id)
  if (ownSplit) return { paid: paidAmountOf(ownSplit), where: 'this' }
  const { part_paid } = (await findTicketInTime(ticket.id)) ?? ticket
  return { paid: part_paid, where: 'another' }
}

/** Asks if a part was paid: after the change, that money would be for a ticket that is gone or holds other lines. */
export async function mayChangePartPaid(
  step: 'Merge' | 'Split' | 'Void',
  ...tickets: TicketWithItems[]
): Promise<boolean> {
  for (const { paid, where } of await Promise.all(tickets.map(findPartPaid))) {
    // The payment goes on as it was begun: it would collect what was split off too.
    if (paid && step === 'Split' && where === 'this') {
      showAlert(
        'Cannot Split',
        'Part of this ticket has been paid. Press Complete Ticket to finish its split payment first.',
      )
      return false
    }
    if (paid && !(await confirmPartPaid(step, paid, where))) return false
  }
  return true
}

/** True, with an alert, if the ticket is paid or voided. */
export function refuseIfClosed(ticket: TicketWithItems): boolean {
  const notice = findClosureNotice(ticket)
  if (notice) showAlert(notice.title, notice.message)
  return notice !== null
}
