import { queryRecords } from '@/services/platform/database/records'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import type { ClockSession, ShiftLog, StoredClockSession } from '@/types/team'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { type Operator, setOperator } from './operator'
import { toClockSession } from './session-copies'

/**
 * Changes to the clock on this device run one after another. So two clock-ins at once open one session, and a slow
 * change cannot bring back an operator who has left. Nothing that runs in it may wait for the backend.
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

/** The operator's session, else the newest open one that this device has for the location. */
export const findLocalSession = (
  operator: Operator,
  locationId: string | null,
): Promise<ClockSession | null> =>
  inTurn(async () => {
    const current = operator.currentSession
    if (current && (!locationId || !current.location_id || current.location_id === locationId)) {
      console.log('[TeamService] Returning cached session:', current.id)
      return current
    }
    if (current) {
      console.log('[TeamService] Cached session belongs to another location, clearing:', current.id)
      setOperator(operator, null, null, null)
    }
    const [newest] = locationId
      ? await listOpenSessions(`(location_id = ? OR location_id IS NULL)`, [locationId])
      : await listOpenSessions()
    return newest ? takeUp(operator, newest) : null
  })
