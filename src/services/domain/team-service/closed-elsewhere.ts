import { readBackendClockAhead } from '@/services/platform/backend-clock'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { getLastPosInteractionAt } from '@/services/platform/pos-activity'
import { supabase } from '@/services/platform/supabase'
import type { ClockSession } from '@/types/team'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { inTurn } from './held-session'
import { type Operator, setOperator } from './operator'
import { askBriefly } from './patience'
import { closeCopy } from './session-copies'

/** The note of members who clock out by their own hand. */
export const OWN_CLOCK_OUT_NOTE = 'Manual clock-out from tab'

async function findClosed(id: string): Promise<ClockSession | null> {
  if (!(await mayDeviceBeOnline())) return null
  const closed = { id, is_active: false }
  return (await supabase.from('clock_sessions').select('*').match(closed).maybeSingle().throwOnError()).data
}

const MINUTE_MS = 60_000

/**
 * Whoever was at another register in between is clocked out by the colleague who takes that one over. The last touch
 * here tells that they had come back. Much later, the touch may be anybody's.
 */
async function noteLastTouch({ id, clock_out_time }: ClockSession): Promise<void> {
  const touchedAt = getLastPosInteractionAt() + readBackendClockAhead()
  if (touchedAt < Date.parse(clock_out_time ?? '') + MINUTE_MS)
    await teamSyncService.noteSeen(id, new Date(touchedAt).toISOString())
}

/** A clock-out elsewhere may be older than what happened here, of which the backend has not heard. */
async function findClosedForGood(id: string): Promise<ClockSession | null> {
  const closed = await findClosed(id)
  if (!closed || !(await teamSyncService.getOfflineClockSessionById(id))?.is_active) return closed
  await noteLastTouch(closed)
  await teamSyncService.updateOfflineClockSession(id, {})
  await teamSyncService.syncPendingClockSessions()
  return findClosed(id)
}

/** Whether the session has ended at another register. Then it must not go on here: further hours in it would be lost. */
export async function endIfClosedElsewhere(operator: Operator, sessionId: string): Promise<boolean> {
  try {
    const closed = await askBriefly('Closed session lookup', () => findClosedForGood(sessionId))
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
