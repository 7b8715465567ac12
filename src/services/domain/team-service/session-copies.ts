/*
 * Reads and writes the copies of clock sessions, and of the shift logs that belong to them, in the
 * tables on this device. A session can be stored as pending, looked up by its id and closed
 * together with its open shift log. Stored rows are turned into ClockSession on the way out, with
 * is_active as a real boolean. The two functions for pending sessions log their failures and do
 * not throw, while closeCopy lets them through to its caller.
 */
import { queryRecords } from '@/services/platform/database/records'
import { deleteRow, insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { ClockSession, ShiftLog, StoredClockSession } from '@/types/team'
import { isTrue } from '@/utils/is-true'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { hoursWorked } from './hours'

// Single clock sessions on this device

export const toClockSession = (stored: StoredClockSession): ClockSession => ({
  ...stored,
  is_active: isTrue(stored.is_active),
})

export async function getCachedPendingSessionById(id: string): Promise<ClockSession | null> {
  const stored = await teamSyncService.getOfflineClockSessionById(id)
  return stored && toClockSession(stored)
}

/** For a session that was opened at another register. */
export async function cachePendingClockSession(session: ClockSession): Promise<void> {
  const now = new Date().toISOString()
  // The session's own times replace the two defaults where it has them. The status comes last, so
  // that one in the session cannot replace it.
  const row = { created_at: now, updated_at: now, ...session, sync_status: 'pending' }
  try {
    await writeTransaction(async (tx) => {
      // Makes a second call for the same session replace the row. As both steps share a
      // transaction, a failed insert leaves the earlier row in place.
      await deleteRow(tx, 'offline_clock_sessions', session.id)
      await insertRows(tx, 'offline_clock_sessions', [row])
    })
  } catch (error) {
    console.warn('[TeamService] Failed caching pending clock session', error)
  }
}

export async function findOpenShiftLog(sessionId: string): Promise<ShiftLog | null> {
  const ofSession = `clock_session_id = ? AND status = 'active'`
  const [shiftLog] = await queryRecords<ShiftLog>('offline_shift_logs', ofSession, [sessionId])
  return shiftLog ?? null
}

export type Closing = Pick<ClockSession, 'clock_out_time' | 'total_hours' | 'notes'>

/** Closes a session without a clock-out at this register, and its shift log with it. */
export async function closeCopy(id: string, { clock_out_time, total_hours, notes }: Closing): Promise<void> {
  const shiftLog = await findOpenShiftLog(id)
  // Session and shift log close together or not at all; otherwise a closed session could keep an
  // active log.
  await writeTransaction(async (tx) => {
    const closed = { clock_out_time, total_hours, notes, is_active: false }
    await teamSyncService.updateOfflineClockSession(id, closed, tx)
    if (!shiftLog) return
    // The log takes over the session's hours and does not work out its own.
    const completed = { clock_out_time, actual_hours: total_hours, status: 'completed' }
    await teamSyncService.updateOfflineShiftLog(shiftLog.id, completed, tx)
  })
}

/**
 * Does nothing for a session that this device does not have. The hours run from the stored
 * clock-in to the given time, and the earlier notes stay unless new ones are passed.
 */
export async function markPendingClockOut(id: string, time: string, notes?: string | null): Promise<void> {
  try {
    const session = await getCachedPendingSessionById(id)
    if (!session) return
    await closeCopy(id, {
      clock_out_time: time,
      total_hours: hoursWorked(session.clock_in_time, time),
      notes: notes || session.notes,
    })
  } catch (error) {
    console.warn('[TeamService] Failed updating pending clock out', error)
  }
}
