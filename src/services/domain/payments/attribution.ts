import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, ShiftLog, TeamMember } from '@/types/team'
import { isTrue } from '@/utils/is-true'

import { getCurrentLocationId } from '../location-fallback-service'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { teamService } from '@/services/domain/team-service'

/** Whose sale it is, and in which of the member's shifts. */
export interface PaymentTeamContext {
  teamMemberId: string | null
  shiftLogId: string | null
}

/** Somebody other than the register's operator: whoever took the order that is being paid. */
export interface PaymentAttributionOverride {
  teamMemberId: string
  shiftLogId?: string
}

const unassigned: PaymentTeamContext = { teamMemberId: null, shiftLogId: null }

const isSameOrUnknown = (one?: string | null, other?: string | null) => !one || !other || one === other

const sessionMatchesLocation = (session: ClockSession, locationId: string | null): boolean =>
  isSameOrUnknown(session.location_id, locationId)

interface ExpectedShift {
  memberId: string
  locationId: string | null
  sessionId: string | null
}

const shiftMatchesContext = (
  log: ShiftLog | null,
  { memberId, locationId, sessionId }: ExpectedShift,
): boolean =>
  log?.team_member_id === memberId &&
  log.status === 'active' &&
  !log.clock_out_time &&
  isSameOrUnknown(log.location_id, locationId) &&
  isSameOrUnknown(log.clock_session_id, sessionId)

async function resolveOptionalShiftLogId(
  memberId: string,
  locationId: string | null,
  sessionId: string | null,
): Promise<string | null> {
  const shift = { memberId, locationId, sessionId }
  try {
    const current = teamService.getCurrentShiftLog()
    if (shiftMatchesContext(current, shift)) return current!.id
    const active = await teamService.getActiveShiftLog(memberId)
    return shiftMatchesContext(active, shift) ? active!.id : null
  } catch (error) {
    console.warn('[payments-service] Unable to resolve active shift log ID:', error)
    return null
  }
}

/** The operator of this register. */
function findOperator(
  tag: string,
  locationId: string | null,
): { member: TeamMember; session: ClockSession | null } | null {
  const { currentTeamMember: member, currentSession: session, getCurrentRole } = useTeamStore.getState()
  if (!member && !session) return null
  // The owner may sell without being clocked in.
  if (member && !session && isBusinessOwnerTeamMember(member, getCurrentRole())) return { member, session }
  if (!member || !session || !isTrue(session.is_active) || session.team_member_id !== member.id) {
    console.warn(`[${tag}] Store team member/session mismatch; checking durable session`, {
      memberId: member?.id,
      sessionMemberId: session?.team_member_id,
      sessionId: session?.id,
      isActive: session?.is_active,
      sessionLocationId: session?.location_id,
      locationId,
    })
    return null
  }
  if (sessionMatchesLocation(session, locationId))
    console.log(`[${tag}] Associating payment with clocked-in team member:`, member.id)
  else
    console.warn(
      `[${tag}] Clocked-in session location differs from current location; attributing to the clocked-in member anyway`,
      { memberId: member.id, sessionLocationId: session.location_id, locationId },
    )
  return { member, session }
}

/** The member of the location's open clock session, whichever register it was opened at. */
async function findSessionMember(tag: string, locationId: string | null) {
  const session = await teamService.getCurrentActiveSession(locationId ?? undefined)
  if (!session || !isTrue(session.is_active) || !sessionMatchesLocation(session, locationId)) {
    console.log(`[${tag}] No active team member session found`)
    return null
  }
  const memberId = session.team_member_id
  const current = teamService.getCurrentTeamMember()
  const member = session.team_member ?? (current?.id === memberId ? current : null)
  if (member && !isTrue(member.is_active)) {
    console.log(`[${tag}] Active session belongs to an inactive member; leaving payment unassigned`)
    return null
  }
  if (member && member.id !== memberId) {
    console.warn(`[${tag}] Service team member/session mismatch; leaving payment unassigned`)
    return null
  }
  if (!memberId) return null
  console.log(`[${tag}] Associating payment with team member:`, memberId)
  return { memberId, sessionId: session.id }
}

/** Never throws: a sale that nobody can be found for is recorded without a member. */
export async function resolvePaymentTeamContext(
  tag: string,
  override?: PaymentAttributionOverride | null,
): Promise<PaymentTeamContext> {
  try {
    const locationId = getCurrentLocationId()
    if (override?.teamMemberId) {
      const { teamMemberId, shiftLogId } = override
      console.log(`[${tag}] Using explicit attribution override:`, teamMemberId)
      return {
        teamMemberId,
        shiftLogId: shiftLogId || (await resolveOptionalShiftLogId(teamMemberId, locationId, null)),
      }
    }
    const operator = findOperator(tag, locationId)
    const found = operator
      ? { memberId: operator.member.id, sessionId: operator.session?.id ?? null }
      : await findSessionMember(tag, locationId)
    if (!found) return unassigned
    const { memberId, sessionId } = found
    return {
      teamMemberId: memberId,
      shiftLogId: await resolveOptionalShiftLogId(memberId, locationId, sessionId),
    }
  } catch (error) {
    console.error(`[${tag}] Unable to resolve payment team context`, error)
    return unassigned
  }
}
