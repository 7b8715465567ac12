import { findLatestTickets } from '@/services/domain/ticket-service/lists'
import { isVoidedStatus } from '@/services/domain/ticket-service/records'
import { withTimeLimit } from '@/utils/time'

import { patience } from '../bridge/patience'

/** Not by a merge: that food is still wanted. False also when nobody answers in time. */
export async function wasVoided(ticketId: string): Promise<boolean> {
  const reading = findLatestTickets([ticketId]).catch(() => [])
  const [ticket] = await withTimeLimit(reading, patience.end * 2, () => [])
  return isVoidedStatus(ticket?.status) && ticket?.void_reason_code !== 'merged'
}
