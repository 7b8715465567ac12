import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { ClockSession } from '@/types/team'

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

/**
 * Whether another register has closed the session. Then it must not go on here: the backend never lengthens a closed
 * session, so further hours in it would be lost.
 */
export async function endIfClosedElsewhere(operator: Operator, sessionId: string): Promise<boolean> {
  try {
    const closed = await askBriefly('Closed session lookup', () => findClosed(sessionId))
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
