import { backendNow } from '@/services/platform/backend-clock'
import { appEvents, type AppEvents } from '@/services/platform/events'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, TeamMember } from '@/types/team'
import { messageOf } from '@/utils/errors'
import { isTrue } from '@/utils/is-true'
import { isRecoveryTimeoutError, withRecoveryTimeout } from '@/utils/recovery-timeout'

import { getLocalClockGateDecision } from '@/services/domain/team-clock-gate'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { teamService } from './index'
import { fetchTeamMember } from './members'
import { tryPin } from './pin-tries'

const LOOKUP_LIMIT_MS = 12_000
const CLOCK_WRITE_LIMIT_MS = 15_000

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
      teamService.setCurrentSession(session)
      teamService.setCurrentTeamMember(member)
      goOn(session, member, location).catch((error) =>
        console.error('Not noted that the member goes on:', error),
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

/**
 * The open session at this register. Somebody who works at two registers has one at each, so that each register can
 * send its own later, in any order.
 */
async function findOpenSession(locationId?: string): Promise<ClockSession | null> {
  const { currentSession } = useTeamStore.getState()
  const isOfLocation =
    !currentSession?.location_id || !locationId || currentSession.location_id === locationId
  const session =
    currentSession && isOfLocation ? currentSession : await teamService.findLocalSession(locationId ?? null)
  return session && (await isOpenHere(session)) ? session : null
}

const isOpenHere = async ({ id }: ClockSession): Promise<boolean> =>
  (await teamService.getCachedPendingSessionById(id))?.is_active === true

/** One operator per register: whoever was clocked in here leaves. */
async function clockOutPrevious(session: ClockSession): Promise<void> {
  await withRecoveryTimeout(
    teamService.clockOut(session.id, 'Clocked out during team member switch'),
    CLOCK_WRITE_LIMIT_MS,
    'Clock out',
  )
  useTeamStore.getState().setActiveTeamContext(null, null)
}

type WorkLocation = { id: string; name: string } | null

/** Goes on with the open session. If the member has clocked out elsewhere since, begins a new one. */
async function goOn({ id }: ClockSession, member: TeamMember, location: WorkLocation): Promise<void> {
  const now = backendNow().toISOString()
  if (!(await teamService.endIfClosedElsewhere(id))) return teamService.noteSeen(id, now)
  const { currentSession, setCurrentSession } = useTeamStore.getState()
  if (currentSession?.id !== id) return
  setCurrentSession(await teamService.clockIn(member.id, location?.name, undefined, location?.id))
}

/** If the operator has clocked out at another register, this one asks for a PIN again, which begins a new session. */
export async function leaveIfEndedElsewhere(): Promise<void> {
  const { currentSession } = useTeamStore.getState()
  // A sign-out closes the session here first. It may still be refused, so the operator stays.
  if (!currentSession || !(await isOpenHere(currentSession))) return
  if (!(await teamService.endIfClosedElsewhere(currentSession.id))) return
  const store = useTeamStore.getState()
  if (store.currentSession?.id === currentSession.id) store.setActiveTeamContext(null, null)
}

/** Applies what other registers have changed about the operator. Somebody who was dismissed is clocked out. */
export async function renewOperator(): Promise<void> {
  const { currentTeamMember: operator } = useTeamStore.getState()
  if (!operator) return
  const findCopy = async () => (await teamSyncService.getCachedTeamMemberById(operator.id)) ?? operator
  const member = await fetchTeamMember(operator.id).catch(findCopy)
  const { currentTeamMember, currentSession, setCurrentTeamMember } = useTeamStore.getState()
  if (currentTeamMember?.id !== operator.id) return
  if (currentSession && !isTrue(member?.is_active)) return clockOutPrevious(currentSession)
  if (!member) return
  setCurrentTeamMember(member)
  teamService.setCurrentTeamMember(member)
}

async function clockIn(member: TeamMember, location: WorkLocation): Promise<PinClockIn> {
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
