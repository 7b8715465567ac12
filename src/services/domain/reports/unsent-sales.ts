import { writeTransaction } from '@/services/platform/database/transaction'
import type { ReportAudience, ReportFilter, ReportSale } from '@/types/report'
import { counted } from '@/utils/counted'

/**
 * When the sales were made that this register has still to send. Only the times: after days without a network, reading
 * the sales whole would hold up the screen at each update.
 */
export async function listUnsentTimes(
  { userId, onlyMemberId, locationId }: ReportAudience,
  { startDate, endDate }: ReportFilter,
): Promise<number[]> {
  // In a transaction, a failed read throws: it must not pass for a register that has sent all.
  const unsent = await writeTransaction((tx) =>
    tx.all<{ created_at: string }>(
      `SELECT created_at FROM payments
       WHERE sync_status = 'pending' AND user_id = ? AND team_member_id IS coalesce(?, team_member_id)
         AND coalesce(location_id, '') IN ('', coalesce(?, location_id))`,
      [userId, onlyMemberId, locationId],
    ),
  )
  return unsent
    .map(({ created_at }) => Date.parse(created_at))
    .filter((time) => time >= startDate.getTime() && time <= endDate.getTime())
}

/** For sales that were read after these times: some may have been sent in between. Null when none is missing. */
export function unsentNoteOf(unsentTimes: number[], sales: readonly ReportSale[]): string | null {
  if (unsentTimes.length === 0) return null
  const found = new Set(sales.map(({ created_at }) => Date.parse(created_at)))
  const missing = unsentTimes.filter((time) => !found.has(time)).length
  if (missing === 0) return null
  return `Not in these figures yet: ${counted(missing, 'sale')} that this register has still to send.`
}
