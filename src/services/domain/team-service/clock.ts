/*
 * Opens and closes clock sessions in this device's own store and leaves the backend to a later
 * sync. Both directions run through `inTurn`, so one change to the clock finishes before the next
 * reads anything. When a session is opened or closed, its `tx` is handed down to the writes that
 * belong to it, then a sync is requested, and the operator changes only after that. The two
 * side-effect writers take the transaction from their caller and leave the operator alone.
 */
import { backendNow } from '@/services/platform/backend-clock'
import { persistDebugLog } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { ClockSession, ShiftLog } from '@/types/team'

import { getCurrentLocationId } from '../location-fallback-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { logFailure } from '@/utils/errors'
import { endIfClosedElsewhere } from './closed-elsewhere'
import { inTurn, takeUp } from './local-sessions'
import { hoursWorked } from './hours'
import { type Operator, setOperator } from './operator'
import { askBriefly } from './patience'
import { cachePendingClockSession, findOpenShiftLog, getCachedPendingSessionById } from './session-copies'

// Clocking in and out. The session, its shift log and its event are saved together, and sent in the background.

type Text = string | null | undefined

export const syncClockDataInBackground = (): void => teamSyncService.requestClockSync(0)

/**
 * Writes on the caller's `tx`, so the event stands or falls with the session. `time` is also the
 * created and updated time, and a session without a member gives an empty member id, not null.
 */
const queueEvent = (
  tx: SqliteConnection,
  session: ClockSession,
  action: 'clock_in' | 'clock_out',
  time: string,
) =>
  teamSyncService.queueClockEvent(
    {
      id: randomUUID(),
      clock_session_id: session.id,
      team_member_id: session.team_member_id ?? '',
      location_id: session.location_id,
      action,
      event_time: time,
      notes: session.notes || null,
      created_at: time,
      updated_at: time,
    },
    tx,
  )

// In

/** The member's open session, whatever its location, or a new one. */
export async function clockIn(
  operator: Operator,
  memberId: string,
  locationLabel?: Text,
  notes?: Text,
  requestedLocationId?: Text,
): Promise<ClockSession> {
  // This comes before the turn below because it may ask the backend, which nothing inside `inTurn`
  // may wait for. It also takes a turn of its own to close the copy.
  const earlier = await teamSyncService.getActiveOfflineClockSession(memberId)
  if (earlier) await endIfClosedElsewhere(operator, earlier.id, askBriefly)

  return inTurn(async () => {
    const locationId = requestedLocationId || getCurrentLocationId()
    // Read again inside the turn: the step above may have closed the session, or another clock-in
    // may have opened one while this call waited.
    const open = await teamSyncService.getActiveOfflineClockSession(memberId)
    if (open) {
      await teamSyncService.noteSeen(open.id, backendNow().toISOString())
      return takeUp(operator, open)
    }

    void persistDebugLog('info', 'TeamService', 'Local-first clock-in', {
      teamMemberId: memberId,
      locId: locationId,
    })
    // A function and not a promise, so that the handler below can run it a second time. Each run
    // draws a new time and new ids.
    const openSession = () =>
      writeTransaction(async (tx) => {
        const time = backendNow().toISOString()
        const session = {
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
        }
        const stored = await teamSyncService.createOfflineClockSession(session, tx)
        return { stored, shiftLog: await writeClockInSideEffects(tx, session, notes) }
      })
    // The second try is the same local write. If that fails too, the error reaches the caller, no
    // sync is requested and the operator stays as before.
    const { stored, shiftLog } = await openSession().catch(async (error) => {
      console.error('Error clocking in:', error)
      const context = { teamMemberId: memberId }
      await persistDebugLog('error', 'TeamService', 'Clock-in error, falling back to offline', error, context)
      return openSession()
    })
    syncClockDataInBackground()
    return takeUp(operator, stored, shiftLog)
  })
}

/**
 * The event and the shift log take their time from the session, so all three agree. Their notes
 * can differ: with the label "Front" and no notes, the session and its event say "Front", but the
 * shift log gets null.
 */
export async function writeClockInSideEffects(
  tx: SqliteConnection,
  session: ClockSession,
  notes?: Text,
): Promise<ShiftLog> {
  const time = session.clock_in_time
  await queueEvent(tx, session, 'clock_in', time)
  return teamSyncService.createOfflineShiftLog(
    {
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
    },
    tx,
  )
}

// Out

async function findSession({ currentSession }: Operator, id: string): Promise<ClockSession> {
  let session = await getCachedPendingSessionById(id)
  // The operator may hold a session that has no stored copy. It is saved first and read back, so
  // that closing it works on a stored copy like any other.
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
      // A session that is already closed comes back as it is, so a repeated call writes no second
      // event. If closing fails, the next line is not reached and the operator stays.
      const closed = session.is_active ? await closeSession(session, notes) : session
      setOperator(operator, null, null, null)
      return closed
    }),
  )

async function closeSession(session: ClockSession, notes: Text): Promise<ClockSession> {
  const time = backendNow().toISOString()
  // From 09:00 to 17:20 is 30,000,000 ms, which gives 8.33 hours. Without new notes, those of the
  // clock-in are kept.
  const changes = {
    clock_out_time: time,
    total_hours: hoursWorked(session.clock_in_time, time),
    is_active: false,
    ends_work: true,
    notes: notes || session.notes,
  }
  const closed = { ...session, ...changes }
  const shiftLog = await findOpenShiftLog(session.id)
  await writeTransaction(async (tx) => {
    await teamSyncService.updateOfflineClockSession(session.id, changes, tx)
    await writeClockOutSideEffects(tx, closed, shiftLog, notes)
  })
  syncClockDataInBackground()
  return closed
}

export async function writeClockOutSideEffects(
  tx: SqliteConnection,
  closed: ClockSession & { clock_out_time: string },
  shiftLog: ShiftLog | null,
  notes?: Text,
): Promise<void> {
  // Without an open shift log only the event is written. Otherwise the log takes its time and
  // hours from the closed session, so the two cannot disagree.
  if (shiftLog) {
    const completed = {
      clock_out_time: closed.clock_out_time,
      actual_hours: closed.total_hours,
      status: 'completed',
      notes: notes || shiftLog.notes,
    }
    await teamSyncService.updateOfflineShiftLog(shiftLog.id, completed, tx)
  }
  await queueEvent(tx, closed, 'clock_out', closed.clock_out_time)
}
