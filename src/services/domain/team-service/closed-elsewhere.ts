import { updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'
import type { ClockSession } from '@/types/team'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { isOnline } from './directory'
import { findOpenShiftLog, inTurn } from './held-session'
import { type Operator, setOperator } from './operator'
import { askBriefly } from './patience'

/**
 * With it, members clock out by their own hand. A register also closes the sessions of others, when it changes hands
 * or signs out: they may still be at work here, and their own clock-out tells the right hours.
 */
export const OWN_CLOCK_OUT_NOTE = 'Manual clock-out from tab'

async function findClosed(id: string): Promise<ClockSession | null> {
  if (!(await isOnline())) return null
  const closed = { id, is_active: false, notes: OWN_CLOCK_OUT_NOTE }
  return (await supabase.from('clock_sessions').select('*').match(closed).maybeSingle().throwOnError()).data
}

async function endCopy({ id, clock_out_time, total_hours, notes }: ClockSession): Promise<void> {
  const shiftLog = await findOpenShiftLog(id)
  await writeTransaction(async (tx) => {
    const changes = { clock_out_time, total_hours, notes, is_active: false }
    await updateRow(tx, 'offline_clock_sessions', id, changes)
    if (!shiftLog) return
    // The other register did not have it.
    const completed = { clock_out_time, actual_hours: total_hours, status: 'completed' }
    await teamSyncService.updateOfflineShiftLog(shiftLog.id, completed, tx)
  })
}

/**
 * Whether the member has clocked out at another register. Then the session must not go on here: the next clock-out
 * would write over its hours.
 */
export async function endIfClosedElsewhere(operator: Operator, sessionId: string): Promise<boolean> {
  try {
    const closed = await askBriefly('Closed session lookup', () => findClosed(sessionId))
    if (!closed) return false
    await inTurn(async () => {
      await endCopy(closed)
      if (operator.currentSession?.id === sessionId) setOperator(operator, null, null, null)
    })
    return true
  } catch (error) {
    console.warn('[TeamService] Not known whether the session has ended elsewhere:', error)
    return false
  }
}
