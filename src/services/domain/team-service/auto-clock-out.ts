import { backendNow } from '@/services/platform/backend-clock'
import { getCurrentUserId } from '@/services/platform/database/records'

import { inTurn, listOpenSessions } from './held-session'
import { hoursWorked } from './hours'
import { type Operator, setOperator } from './operator'
import { askBriefly } from './patience'
import { closeCopy } from './session-copies'
import { syncOfflineClockSessions } from './offline/team-sync-service'

const NOTE = 'Auto clock-out on app restart/sign-out'

async function closeSessions(locationId?: string | null): Promise<void> {
  const sessions = locationId
    ? await listOpenSessions('location_id = ?', [locationId])
    : await listOpenSessions()
  const time = backendNow().toISOString()
  for (const { id, clock_in_time, notes } of sessions) {
    // A device clock that was set back takes no hours away.
    const total_hours = clock_in_time ? Math.max(0, hoursWorked(clock_in_time, time)) : 0
    await closeCopy(id, { clock_out_time: time, total_hours, notes: notes || NOTE }).catch((error) =>
      console.error(`[TeamService] Error clocking out session ${id}:`, error),
    )
  }
}

/**
 * Closes the sessions that run at this register, those of one location or all, whether or not the backend can be told.
 * Whoever is at work at another register stays at work.
 */
export async function autoClockOutActiveSessions(
  operator: Operator,
  locationId?: string | null,
): Promise<void> {
  try {
    if (!(await getCurrentUserId())) return console.log('[TeamService] No user ID found for auto clock out')
    await inTurn(async () => {
      await closeSessions(locationId)
      if (!locationId || operator.currentSession?.location_id === locationId) {
        setOperator(operator, null, null, null)
      }
    })
    await askBriefly('Automatic clock-out', syncOfflineClockSessions)
  } catch (error) {
    console.error('[TeamService] Error in autoClockOutActiveSessions:', error)
  }
}
