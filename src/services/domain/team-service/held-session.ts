import { queryRecords } from '@/services/platform/database/records'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import type { ClockSession, ShiftLog, StoredClockSession } from '@/types/team'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { type Operator, setOperator } from './operator'
import { toClockSession } from './session-copies'

/**
 * What is done to the clock on this device runs one after another: two clock-ins at once open one session, and no
 * late work brings an operator back who has left. Nothing in it may wait for the backend.
 */
export const inTurn = createTaskQueue()

/** Newest first. */
export const listOpenSessions = (where = '1', values: string[] = []): Promise<StoredClockSession[]> =>
  queryRecords('offline_clock_sessions', `is_active = 1 AND ${where}`, values, 'clock_in_time DESC')

/** Makes the session's member the operator. */
export async function takeUp(
  operator: Operator,
  stored: StoredClockSession,
  shiftLog: ShiftLog | null = null,
): Promise<ClockSession> {
  const session = toClockSession(stored)
  const memberId = session.team_member_id
  const member = memberId ? await teamSyncService.getCachedTeamMemberById(memberId) : null
  setOperator(operator, session, member, shiftLog)
  return session
}

/** The session that this register works under, else the newest open one that the device has for the location. */
export const findHeldSession = (
  operator: Operator,
  locationId: string | null,
): Promise<ClockSession | null> =>
  inTurn(async () => {
    const held = operator.currentSession
    if (held && (!locationId || !held.location_id || held.location_id === locationId)) {
      console.log('[TeamService] Returning cached session:', held.id)
      return held
    }
    if (held) {
      console.log('[TeamService] Cached session belongs to another location, clearing:', held.id)
      setOperator(operator, null, null, null)
    }
    const [newest] = locationId
      ? await listOpenSessions(`(location_id = ? OR location_id IS NULL)`, [locationId])
      : await listOpenSessions()
    return newest ? takeUp(operator, newest) : null
  })
