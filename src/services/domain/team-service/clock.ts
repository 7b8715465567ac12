import { persistDebugLog } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import type { ClockSession } from '@/types/team'

import { getCurrentLocationId } from '../location-fallback-service'
import { logFailure } from '../pos-service/catalog-pattern'
import { teamSyncService } from '../team-sync/team-sync-service'
import { findOpenShiftLog, inTurn, takeUp } from './held-session'
import { hoursWorked } from './hours'
import { type Operator, setOperator } from './operator'
import { cachePendingClockSession, getCachedPendingSessionById } from './session-copies'

// Clocking in and out: the session is written and answered, all else follows in the background

type Text = string | null | undefined

export const syncClockDataInBackground = (): void => teamSyncService.requestClockSync(0)

const queueEvent = (session: ClockSession, action: 'clock_in' | 'clock_out', time: string, notes: Text) =>
  teamSyncService.queueClockEvent({
    id: randomUUID(),
    clock_session_id: session.id,
    team_member_id: session.team_member_id ?? '',
    location_id: session.location_id,
    action,
    event_time: time,
    notes: notes || null,
    created_at: time,
    updated_at: time,
  })

// In

/** The member's open session, whatever its location, or a new one. */
export const clockIn = (
  operator: Operator,
  memberId: string,
  locationLabel?: Text,
  notes?: Text,
  givenLocationId?: Text,
): Promise<ClockSession> =>
  inTurn(async () => {
    const locationId = givenLocationId || getCurrentLocationId()
    const open = await teamSyncService.getActiveOfflineClockSession(memberId)
    if (open) return takeUp(operator, open)

    void persistDebugLog('info', 'TeamService', 'Local-first clock-in', {
      teamMemberId: memberId,
      locId: locationId,
    })
    const openSession = () => {
      const time = new Date().toISOString()
      return teamSyncService.createOfflineClockSession({
        id: randomUUID(),
        team_member_id: memberId,
        clock_in_time: time,
        clock_out_time: null,
        total_hours: null,
        location_id: locationId,
        notes: notes || locationLabel || null,
        is_active: true,
        created_at: time,
        updated_at: time,
      })
    }
    const stored = await openSession().catch(async (error) => {
      console.error('Error clocking in:', error)
      const context = { teamMemberId: memberId }
      await persistDebugLog('error', 'TeamService', 'Clock-in error, falling back to offline', error, context)
      return openSession()
    })
    const session = await takeUp(operator, stored)
    void inTurn(() => writeClockInSideEffects(operator, session, notes))
    return session
  })

export async function writeClockInSideEffects(
  operator: Operator,
  session: ClockSession,
  notes?: Text,
): Promise<void> {
  try {
    const time = session.clock_in_time
    const shiftLog = await teamSyncService.createOfflineShiftLog({
      id: randomUUID(),
      shift_id: null,
      team_member_id: session.team_member_id,
      clock_session_id: session.id,
      location_id: session.location_id,
      clock_in_time: time,
      clock_out_time: null,
      scheduled_start: null,
      scheduled_end: null,
      actual_hours: null,
      status: 'active',
      notes: notes || null,
      created_at: time,
      updated_at: time,
    })
    if (operator.currentSession?.id === session.id) operator.currentShiftLog = shiftLog
    await queueEvent(session, 'clock_in', time, session.notes)
    syncClockDataInBackground()
  } catch (error) {
    console.error('[TeamService] Deferred clock-in side effects failed:', error)
  }
}

// Out

async function findSession({ currentSession }: Operator, id: string): Promise<ClockSession> {
  let session = await getCachedPendingSessionById(id)
  if (!session && currentSession?.id === id) {
    await cachePendingClockSession(currentSession)
    session = await getCachedPendingSessionById(id)
  }
  if (!session) throw new Error('Session not found')
  return session
}

export const clockOut = (operator: Operator, sessionId: string, notes?: Text): Promise<ClockSession> =>
  logFailure('Error clocking out:', () =>
    inTurn(async () => {
      void persistDebugLog('info', 'TeamService', 'Local-first clock-out', { sessionId })
      const session = await findSession(operator, sessionId)
      const closed = session.is_active ? await closeSession(session, notes) : session
      setOperator(operator, null, null, null)
      return closed
    }),
  )

async function closeSession(session: ClockSession, notes: Text): Promise<ClockSession> {
  const time = new Date().toISOString()
  const changes = {
    clock_out_time: time,
    total_hours: hoursWorked(session.clock_in_time, time),
    is_active: false,
    notes: notes || session.notes,
  }
  await teamSyncService.updateOfflineClockSession(session.id, changes)
  const closed = { ...session, ...changes }
  void inTurn(() => writeClockOutSideEffects(closed, notes))
  return closed
}

export async function writeClockOutSideEffects(closed: ClockSession, notes?: Text): Promise<void> {
  try {
    const time = closed.clock_out_time ?? new Date().toISOString()
    const shiftLog = await findOpenShiftLog(closed.id)
    if (shiftLog) {
      await teamSyncService.updateOfflineShiftLog(shiftLog.id, {
        clock_out_time: time,
        actual_hours: closed.total_hours,
        status: 'completed',
        notes: notes || shiftLog.notes,
      })
    }
    await queueEvent(closed, 'clock_out', time, closed.notes)
    syncClockDataInBackground()
  } catch (error) {
    console.error('[TeamService] Deferred clock-out side effects failed:', error)
  }
}
