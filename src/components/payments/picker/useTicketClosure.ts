import { useEffect, useState } from 'react'

import { findClosureNotice } from '@/components/sale/chargeable-ticket'
import { followTicketStatus, type TicketState } from '@/services/app/feeds/ticket-status'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'
import { toCents } from '@/utils/money'

const noticeOfChange = (isPartlyPaid: boolean) => ({
  title: 'Ticket changed',
  message: `This ticket has been changed on another register. ${
    isPartlyPaid
      ? 'Finish this payment: what was added there goes on a new ticket.'
      : 'Charge it again to collect what it holds now.'
  }`,
})

const isSameSale = (first: TicketState, last: TicketState) =>
  toCents(last.total) === toCents(first.total) &&
  !(first.lines && last.lines && haveTicketItemsChanged(first.lines, last.lines))

/** What to tell the cashier once another register has charged, voided or changed the ticket. Null until then. */
export function useTicketClosure(ticketId: string | null, isPartlyPaid: boolean) {
  const [seen, setSeen] = useState<{ first: TicketState; last: TicketState }>()
  useEffect(() => {
    if (!ticketId) return
    return followTicketStatus(ticketId, (state) =>
      setSeen((before) => ({
        first: { ...state, ...before?.first },
        last: { ...before?.last, ...state },
      })),
    )
  }, [ticketId])
  if (!seen) return null
  const { first, last } = seen
  return findClosureNotice(last) ?? (isSameSale(first, last) ? null : noticeOfChange(isPartlyPaid))
}
