import { lineKey } from '@/services/domain/ticket-service/line-comparison'
import { findLatestTickets } from '@/services/domain/ticket-service/lists'
import { isVoidedStatus } from '@/services/domain/ticket-service/records'
import type { PrintJob } from '@/store/usePrintJobsStore'
import { withoutNoise } from '@/utils/numbers'
import { withTimeLimit } from '@/utils/time'

import { patience } from '../bridge/patience'

/**
 * How the ticket has changed while its slips waited: "voided", or the dishes that it has fewer of. A merged ticket is
 * not "voided", since its food is still wanted. Without an answer in time, what was found the last time.
 */
export async function findChange({
  ticketId,
  ordered = [],
  fewer = [],
}: PrintJob): Promise<'voided' | string[]> {
  const reading = findLatestTickets([ticketId]).catch(() => [])
  const [ticket] = await withTimeLimit(reading, patience.end * 2, () => [])
  if (!ticket) return fewer
  if (isVoidedStatus(ticket.status) && ticket.void_reason_code !== 'merged') return 'voided'
  if (ticket.status !== 'active') return []
  return ordered.flatMap(({ kind, name, quantity }) => {
    const lines = ticket.items.filter((line) => lineKey(line) === kind)
    const left = withoutNoise(lines.reduce((sum, line) => sum + line.quantity, 0))
    return left < quantity ? [`now ${left} x ${name}`] : []
  })
}
