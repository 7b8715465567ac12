import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, TeamClockGateStatus, TeamMember } from '@/types/team'
import { isTrue } from '@/utils/is-true'
import { withRecoveryTimeout } from '@/utils/recovery-timeout'

import { getCurrentLocationId } from './location-fallback-service'
import { getLocalClockGateDecision, resolveStickyHasTeamMembers } from './team-clock-gate'
import { teamService } from '@/services/domain/team-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { createSingleFlight } from '@/utils/single-flight'

const LOOKUP_LIMIT_MS = 10_000

interface TeamSessionOptions {
  locationId?: string | null
  /** Closes the location's open sessions first. */
  resetActiveSessions?: boolean
  /** Leaves the gate usable meanwhile: for checks beside a running register. */
  nonBlocking?: boolean
  teamMembers?: TeamMember[]
}

interface Operator {
  session: ClockSession | null
  member: TeamMember | null
}

const nobody: Operator = { session: null, member: null }

const operatorInStore = (): Operator => {
  const { currentSession: session, currentTeamMember: member } = useTeamStore.getState()
  return { session, member }
}

const lookUp = createSingleFlight<TeamClockGateStatus>()
let latestKey = ''

/**
 * Looks up who is clocked in on this register and whether it may be used without a PIN, and tells the team store and
 * service. One look-up runs at a time; equal calls share it.
 */
export async function ensureTeamSessionReady(options: TeamSessionOptions = {}): Promise<TeamClockGateStatus> {
  const { locationId, resetActiveSessions = false, nonBlocking = false } = options
  const key = [locationId || 'default', resetActiveSessions, nonBlocking].join(':')
  while (lookUp.find() && latestKey !== key) await lookUp.find()?.catch(() => null) // its own callers hear of it
  latestKey = key
  return lookUp.run(() => restore(options))
}

async function restore(options: TeamSessionOptions): Promise<TeamClockGateStatus> {
  const { locationId, resetActiveSessions, nonBlocking = false } = options
  const before = operatorInStore()
  const locationBefore = getCurrentLocationId()
  const members = options.teamMembers ?? membersInStore(nonBlocking)

  /** If somebody signed in or out during the look-up, that counts, whatever was found. */
  const settle = (found: Operator): Operator => {
    const now = operatorInStore()
    return now.session === before.session && now.member === before.member ? found : now
  }

  const publish = (operator: Operator, fetchedHasTeamMembers: boolean, fetchSucceeded: boolean): boolean => {
    const store = useTeamStore.getState()
    const hasTeamMembers = resolveStickyHasTeamMembers({
      fetchedHasTeamMembers,
      previousHasTeamMembers: store.clockGateHasTeamMembers,
      localMembers: members ?? store.teamMembers,
      fetchSucceeded,
    })
    // After a sign-out or a change of location this is the answer for another shop.
    if (locationBefore && locationBefore !== getCurrentLocationId()) return hasTeamMembers
    teamService.setCurrentSession(operator.session)
    teamService.setCurrentTeamMember(operator.member)
    if (operator.session !== store.currentSession || operator.member !== store.currentTeamMember) {
      store.setActiveTeamContext(operator.session, operator.member)
    }
    store.setClockGateHasTeamMembers(hasTeamMembers)
    return hasTeamMembers
  }

  if (!nonBlocking) {
    useTeamStore.getState().setSessionReadiness('restoring')
    teamService.clearCurrentSession()
  }
  try {
    const status = await withRecoveryTimeout(
      teamService.getTeamClockGateStatus({ locationId, resetActiveSessions, teamMembers: members }),
      LOOKUP_LIMIT_MS,
      'Team session restoration',
    )
    const operator = settle(await findOperator(status.activeSession, members))
    const hasTeamMembers = publish(operator, status.hasTeamMembers, true)
    const isIdentified = operator.session !== null && useTeamStore.getState().teamPinValidated
    return {
      ...status,
      hasTeamMembers,
      activeSession: operator.session,
      requiresClockIn: hasTeamMembers && !isIdentified,
    }
  } catch (error) {
    publish(settle(nonBlocking || isOperatorAt(before, locationId) ? before : nobody), false, false)
    throw error
  } finally {
    if (!nonBlocking) useTeamStore.getState().setSessionReadiness('ready')
  }
}

/** A list that names only the owner may be out of date: perhaps the first member was hired just now. */
function membersInStore(nonBlocking: boolean): TeamMember[] | undefined {
  const { teamMembers } = useTeamStore.getState()
  const isEnough = nonBlocking
    ? getLocalClockGateDecision(teamMembers).hasTeamMembers
    : teamMembers.length > 0
  return isEnough ? teamMembers : undefined
}

/**
 * The device's copy comes first: every PIN renews it, while a list in memory may still hold the role of the morning.
 * The backend comes last, because a start must not wait for it.
 */
const findMember = async (
  id: string,
  session: ClockSession,
  members?: TeamMember[],
): Promise<TeamMember | null> =>
  (await teamSyncService.getCachedTeamMemberById(id)) ??
  session.team_member ??
  members?.find((member) => member.id === id) ??
  withRecoveryTimeout(teamService.getTeamMemberById(id), LOOKUP_LIMIT_MS, 'Team member restoration')

async function findOperator(session: ClockSession | null, members?: TeamMember[]): Promise<Operator> {
  if (!session || !isTrue(session.is_active)) return nobody
  const memberId = session.team_member_id
  const member = memberId && (await findMember(memberId, session, members))
  if (member) return { session: { ...session, is_active: true }, member }
  console.warn('[TeamSessionReadiness] Active session has no matching team member', {
    sessionId: session.id,
    teamMemberId: memberId,
  })
  teamService.clearCurrentSession()
  return nobody
}

const isOperatorAt = ({ session, member }: Operator, locationId?: string | null): boolean =>
  session !== null &&
  session.is_active &&
  session.team_member_id === member?.id &&
  (!session.location_id || !locationId || session.location_id === locationId)
