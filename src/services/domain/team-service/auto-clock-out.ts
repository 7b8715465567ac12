/*
 * Closes the open sessions stored on this device, at one location or at all, and then makes a
 * brief attempt to send them to the backend. Closing and the operator's reset share one `inTurn`
 * block, and the sending starts after it. An error ends up in the log, so callers cannot tell
 * failure from success.
 */
import { backendNow } from '@/services/platform/backend-clock'
import { getCurrentUserId } from '@/services/platform/database/records'

import { inTurn, listOpenSessions } from './local-sessions'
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
  // One time serves the whole loop, so sessions closed together end at the same moment.
  const time = backendNow().toISOString()
  for (const { id, clock_in_time, notes } of sessions) {
    // The time is negative when the device clock was set back.
    const total_hours = clock_in_time ? Math.max(0, hoursWorked(clock_in_time, time)) : 0
    // Caught per session, so one failure does not keep the rest open. A note already on the
    // session wins over `NOTE`.
    await closeCopy(id, { clock_out_time: time, total_hours, notes: notes || NOTE }).catch((error) =>
      console.error(`[TeamService] Error clocking out session ${id}:`, error),
    )
  }
}

/**
 * Closes this register's open sessions, at one location or at all, even offline. Sessions at other registers stay open.
 */
export async function autoClockOutActiveSessions(
  operator: Operator,
  locationId?: string | null,
): Promise<void> {
  try {
    if (!(await getCurrentUserId())) return console.log('[TeamService] No user ID found for auto clock out')
    await inTurn(async () => {
      await closeSessions(locationId)
      // An operator at another location stays.
      if (!locationId || operator.currentSession?.location_id === locationId) {
        setOperator(operator, null, null, null)
      }
    })
    await askBriefly('Automatic clock-out', syncOfflineClockSessions)
  } catch (error) {
    console.error('[TeamService] Error in autoClockOutActiveSessions:', error)
  }
}
