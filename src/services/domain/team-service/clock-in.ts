import { appEvents, type AppEvents } from '@/services/platform/events'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, TeamMember } from '@/types/team'
import { messageOf } from '@/utils/errors'
import { isTrue } from '@/utils/is-true'
import { isRecoveryTimeoutError, withRecoveryTimeout } from '@/utils/recovery-timeout'

import { getLocalClockGateDecision } from '@/services/domain/team-clock-gate'
import { teamService } from './index'
import { tryPin } from './pin-tries'

const LOOKUP_LIMIT_MS = 12_000
const CLOCK_WRITE_LIMIT_MS = 15_000
/** Where waiters take turns at one register, the next one does not wait for a question to the backend. */
const SHORT_SESSION_MS = 3_600_000

/** The member who now operates this register, or what to tell the person at it. */
export type PinClockIn = { member: TeamMember } | { error: string }

type PinAttempt = Omit<AppEvents['pos_employee_pin_attempt'], 'locationId' | 'timestamp'>

/** For auditing. */
function reportAttempt(attempt: PinAttempt, locationId?: string) {
  appEvents.emit('pos_employee_pin_attempt', { ...attempt, locationId, timestamp: Date.now() })
}

/** Clocks the member with this PIN in, or lets the member go on with the session that is open here. */
export async function clockInWithPin(pin: string): Promise<PinClockIn> {
  const location = useLocationStore.getState().currentLocation
  try {
    const member = await tryPin(async () => {
      const found = await withRecoveryTimeout(
        teamService.authenticateWithPin(pin, location?.id),
        LOOKUP_LIMIT_MS,
        'PIN authentication',
      )
      if (!found) reportAttempt({ success: false }, location?.id)
      return found
    })
    if (!member) return { error: 'Invalid PIN - Please try again' }
    const open = await findOpenSession(location?.id)
    if (open?.team_member_id === member.id) {
      const session = { ...open, is_active: true }
      // One from another register runs here from now on, also over a restart.
      if (!(await isHere(session))) await teamService.cachePendingClockSession(session)
      teamService.setCurrentSession(session)
      teamService.setCurrentTeamMember(member)
      beginAnewIfEnded(session, member, location).catch((error) =>
        console.error('No new session could begin:', error),
      )
      return admit(session, member, location?.id)
    }
    if (open) await clockOutPrevious(open)
    return await clockIn(member, location)
  } catch (error) {
    console.error('Error authenticating:', error)
    const message = messageOf(error, 'Authentication failed')
    reportAttempt({ success: false, error: message }, location?.id)
    return {
      error: isRecoveryTimeoutError(error)
        ? 'Request timed out. Check your connection and try again.'
        : 'Authentication failed',
    }
  }
}

async function findOpenSession(locationId?: string): Promise<ClockSession | null> {
  const held = useTeamStore.getState().currentSession
  if (held && (!held.location_id || !locationId || held.location_id === locationId)) return held
  return withRecoveryTimeout(
    teamService.getCurrentActiveSession(locationId),
    LOOKUP_LIMIT_MS,
    'Clock session lookup',
  )
}

/** Whether somebody has worked under it at this register. */
const isHere = async ({ id }: ClockSession): Promise<boolean> =>
  (await teamService.getCachedPendingSessionById(id)) !== null

/**
 * One operator per register: whoever was clocked in here leaves. A colleague at another register of the location
 * stays clocked in, because a session that is closed takes no more hours.
 */
async function clockOutPrevious(session: ClockSession): Promise<void> {
  const isShort = Date.now() - Date.parse(session.clock_in_time) < SHORT_SESSION_MS
  if ((await isHere(session)) && (isShort || !(await teamService.endIfClosedElsewhere(session.id)))) {
    await withRecoveryTimeout(
      teamService.clockOut(session.id, 'Clocked out during team member switch'),
      CLOCK_WRITE_LIMIT_MS,
      'Clock out',
    )
  }
  useTeamStore.getState().setActiveTeamContext(null, null)
}

type Place = { id: string; name: string } | null

/** The member may have clocked out at another register since. Nobody waits for the answer. */
async function beginAnewIfEnded(ended: ClockSession, member: TeamMember, location: Place): Promise<void> {
  if (!(await teamService.endIfClosedElsewhere(ended.id))) return
  const { currentSession, setCurrentSession } = useTeamStore.getState()
  if (currentSession?.id !== ended.id) return
  setCurrentSession(await teamService.clockIn(member.id, location?.name, undefined, location?.id))
}

/** Whoever was clocked out at another register meanwhile enters the PIN again, which begins a new session. */
export async function leaveIfEndedElsewhere(): Promise<void> {
  const { currentSession } = useTeamStore.getState()
  if (!currentSession || !(await teamService.endIfClosedElsewhere(currentSession.id))) return
  const store = useTeamStore.getState()
  if (store.currentSession?.id === currentSession.id) store.setActiveTeamContext(null, null)
}

/** What another register has made of the operator: other rights hold at once, and whoever was dismissed leaves. */
export async function renewOperator(): Promise<void> {
  const { currentTeamMember: known } = useTeamStore.getState()
  const member = known && (await teamService.getTeamMemberById(known.id))
  const { currentTeamMember, currentSession, setCurrentTeamMember } = useTeamStore.getState()
  if (!member || currentTeamMember?.id !== member.id) return
  if (currentSession && !isTrue(member.is_active)) return clockOutPrevious(currentSession)
  setCurrentTeamMember(member)
  teamService.setCurrentTeamMember(member)
}

async function clockIn(member: TeamMember, location: Place): Promise<PinClockIn> {
  try {
    const session = await withRecoveryTimeout(
      teamService.clockIn(member.id, location?.name, undefined, location?.id),
      CLOCK_WRITE_LIMIT_MS,
      'Clock in',
    )
    if (!session.id || session.team_member_id !== member.id) {
      throw new Error('Clock in returned an invalid session')
    }
    return admit(session, member, location?.id)
  } catch (error) {
    console.error('Error clocking in:', error)
    return {
      error: isRecoveryTimeoutError(error)
        ? 'Clock in timed out. Check your connection and try again.'
        : 'Clock in failed',
    }
  }
}

function admit(session: ClockSession, member: TeamMember, locationId?: string): PinClockIn {
  const store = useTeamStore.getState()
  store.setActiveTeamContext(session, member)
  store.setTeamPinValidated(true)
  reportAttempt({ success: true, teamMemberId: member.id }, locationId)
  return { member }
}

/** Whether the business has staff other than the owner, so that only a PIN opens the register. */
export async function checkTeamAvailability(): Promise<boolean> {
  try {
    const hasTeamMembers = await withRecoveryTimeout(
      teamService.hasNonOwnerTeamMembers(),
      LOOKUP_LIMIT_MS,
      'Team availability check',
    )
    if (hasTeamMembers) useTeamStore.getState().setClockGateHasTeamMembers(true)
    return hasTeamMembers
  } catch (error) {
    console.error('[ClockInOutModal] Error checking team members:', error)
    const { clockGateHasTeamMembers, teamMembers } = useTeamStore.getState()
    return clockGateHasTeamMembers || getLocalClockGateDecision(teamMembers).hasTeamMembers
  }
}
