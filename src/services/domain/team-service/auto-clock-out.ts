import { getCurrentUserId } from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'
import type { StoredClockSession } from '@/types/team'

import { listOpenOnBackend } from './backend-sessions'
import { inTurn, listOpenSessions } from './held-session'
import { hoursBetween, hoursWorked } from './hours'
import { type Operator, setOperator } from './operator'
import { askBriefly } from './patience'
import { closeCopy, type Closing } from './session-copies'

const NOTE = 'Auto clock-out on app restart/sign-out'

/** A device clock that was set back takes no hours away. */
const closeAt = (time: string, session: StoredClockSession): Closing => ({
  clock_out_time: time,
  total_hours: session.clock_in_time ? Math.max(0, hoursBetween(session.clock_in_time, time)) : 0,
  notes: session.notes || NOTE,
})

async function closeEach<Session extends { id: string }>(
  sessions: Session[],
  close: (session: Session) => Promise<unknown>,
): Promise<void> {
  for (const session of sessions) {
    try {
      await close(session)
    } catch (error) {
      console.error(`[TeamService] Error clocking out session ${session.id}:`, error)
    }
  }
}

/** The operator leaves with the session, whether or not the backend can be told. */
async function closeOnDevice(operator: Operator, locationId?: string | null): Promise<void> {
  const sessions = locationId
    ? await listOpenSessions('location_id = ?', [locationId])
    : await listOpenSessions()
  const time = new Date().toISOString()
  await closeEach(sessions, async (session) => {
    await closeCopy(session.id, closeAt(time, session))
    if (operator.currentSession?.id === session.id) setOperator(operator, null, null, null)
  })
}

/** The backend ends their shift logs by itself. */
async function closeOnBackend(ownerId: string, locationId?: string | null): Promise<void> {
  const sessions = await listOpenOnBackend(ownerId, locationId)
  if (sessions.length === 0) return console.log('[TeamService] No active sessions found')
  console.log(`[TeamService] Found ${sessions.length} active session(s), clocking out...`)
  const time = new Date().toISOString()
  await closeEach(sessions, async (session) => {
    const row = {
      ...closeAt(time, session),
      total_hours: Math.max(0, hoursWorked(session.clock_in_time, time)),
      is_active: false,
      updated_at: time,
    }
    await supabase.from('clock_sessions').update(row).eq('id', session.id).throwOnError()
    console.log(`[TeamService] Auto clocked out session for ${session.team_member?.preferred_name}`)
  })
}

/** Closes every open session of the location, or of all, at every register. */
export async function autoClockOutActiveSessions(
  operator: Operator,
  locationId?: string | null,
): Promise<void> {
  try {
    const ownerId = await getCurrentUserId()
    if (!ownerId) return console.log('[TeamService] No user ID found for auto clock out')
    console.log('[TeamService] Checking for active sessions to auto clock out...')
    await inTurn(() => closeOnDevice(operator, locationId))
    await askBriefly('Automatic clock-out', () => closeOnBackend(ownerId, locationId))
    if (!locationId || operator.currentSession?.location_id === locationId) {
      setOperator(operator, null, null, null)
    }
  } catch (error) {
    console.error('[TeamService] Error in autoClockOutActiveSessions:', error)
  }
}
