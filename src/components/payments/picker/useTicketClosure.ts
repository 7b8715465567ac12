import { useEffect, useState } from 'react'

import { findClosureNotice } from '@/components/sale/chargeable-ticket'
import { followTicketStatus, type TicketState } from '@/services/app/feeds/ticket-status'
import { toCents } from '@/utils/money'

const CHANGED = {
  title: 'Ticket changed',
  message: 'This ticket has been changed on another register. Charge it again to collect its new total.',
}

/** What to tell the cashier once another register has charged, voided or changed the ticket. Null until then. */
export function useTicketClosure(ticketId: string | null) {
  const [seen, setSeen] = useState<{ first: TicketState; last: TicketState }>()
  useEffect(() => {
    if (!ticketId) return
    return followTicketStatus(ticketId, (last) =>
      setSeen((before) => ({ first: before?.first ?? last, last })),
    )
  }, [ticketId])
  if (!seen) return null
  const { first, last } = seen
  return findClosureNotice(last.status) ?? (toCents(last.total) === toCents(first.total) ? null : CHANGED)
}
