import { deleteRow, insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { ClockSession, StoredClockSession } from '@/types/team'
import { isTrue } from '@/utils/is-true'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { hoursWorked } from './hours'

// Single clock sessions as this device holds them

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
  const row = { created_at: now, updated_at: now, ...session, sync_status: 'pending' }
  try {
    await writeTransaction(async (tx) => {
      await deleteRow(tx, 'offline_clock_sessions', session.id)
      await insertRows(tx, 'offline_clock_sessions', [row])
    })
  } catch (error) {
    console.warn('[TeamService] Failed caching pending clock session', error)
  }
}

export async function markPendingClockOut(id: string, time: string, notes?: string | null): Promise<void> {
  try {
    const session = await getCachedPendingSessionById(id)
    if (!session) return
    await teamSyncService.updateOfflineClockSession(id, {
      clock_out_time: time,
      total_hours: hoursWorked(session.clock_in_time, time),
      is_active: false,
      notes: notes || session.notes,
    })
  } catch (error) {
    console.warn('[TeamService] Failed updating pending clock out', error)
  }
}
