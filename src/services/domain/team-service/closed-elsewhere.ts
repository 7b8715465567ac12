import { readBackendClockAhead } from '@/services/platform/backend-clock'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { getLastPosInteractionAt } from '@/services/platform/pos-activity'
import { supabase } from '@/services/platform/supabase'
import type { ClockSession } from '@/types/team'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { inTurn } from './local-sessions'
import { type Operator, setOperator } from './operator'
import type { askBriefly } from './patience'
import { closeCopy } from './session-copies'

/** The note of a session that the member closed, and not a colleague or the app. */
export const OWN_CLOCK_OUT_NOTE = 'Manual clock-out from tab'

async function findClosed(id: string): Promise<ClockSession | null> {
  if (!(await mayDeviceBeOnline())) return null
  const closed = { id, is_active: false }
  return (await supabase.from('clock_sessions').select('*').match(closed).maybeSingle().throwOnError()).data
}

const MINUTE_MS = 60_000

/**
 * A member works at another register, and comes back to this one. A colleague takes the other one over, which clocks
 * the member out. So the backend is told of the last touch here: the member was still at work. A touch more than a
 * minute after the clock-out may be somebody else's.
 */
async function noteLastTouch({ id, clock_out_time }: ClockSession): Promise<void> {
  const touchedAt = getLastPosInteractionAt() + readBackendClockAhead()
  if (touchedAt < Date.parse(clock_out_time ?? '') + MINUTE_MS)
    await teamSyncService.noteSeen(id, new Date(touchedAt).toISOString())
}

/** The backend may have closed it before it heard of later work here. So this sends that first, and asks again. */
async function findClosedForGood(id: string): Promise<ClockSession | null> {
  const closed = await findClosed(id)
  if (!closed || !(await teamSyncService.getOfflineClockSessionById(id))?.is_active) return closed
  await noteLastTouch(closed)
  await teamSyncService.updateOfflineClockSession(id, {})
  await teamSyncService.syncPendingClockSessions()
  return findClosed(id)
}

/**
 * Closes the session here if it has ended at another register: further hours in it would be lost. True when it did. Over
 * a slow line that takes four answers. Pass `askBriefly` where somebody waits.
 */
export async function endIfClosedElsewhere(
  operator: Operator,
  sessionId: string,
  ask: typeof askBriefly = (_phase, find) => find(),
): Promise<boolean> {
  try {
    const closed = await ask('Closed session lookup', () => findClosedForGood(sessionId))
    if (!closed) return false
    await inTurn(async () => {
      await closeCopy(sessionId, closed)
      if (operator.currentSession?.id === sessionId) setOperator(operator, null, null, null)
    })
    return true
  } catch (error) {
    console.warn('[TeamService] Not known whether the session has ended elsewhere:', error)
    return false
  }
}
