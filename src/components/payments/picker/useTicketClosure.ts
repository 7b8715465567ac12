import { useEffect, useState } from 'react'

import { findClosureNotice } from '@/components/sale/chargeable-ticket'
import { followTicketStatus } from '@/services/app/feeds/ticket-status'

/** What to tell the cashier once another register has charged or voided the ticket. Null while it is open. */
export function useTicketClosure(ticketId: string | null) {
  const [status, setStatus] = useState('active')
  useEffect(() => (ticketId ? followTicketStatus(ticketId, setStatus) : undefined), [ticketId])
  return findClosureNotice(status)
}
