import { settings } from '@/constants/settings'
import type { ClockGateDecision, TeamMember } from '@/types/team'
import { isTrue } from '@/utils/is-true'

export const OWNER_RESERVED_PIN = settings.ownerReservedPin

interface NamedRole {
  name?: string | null
}

/** As much of a member as the test needs. Where its role stands depends on how it was read. */
interface MaybeOwner {
  user_id?: string | null
  business_owner_id?: string | null
  job_role?: NamedRole | null
  role?: NamedRole | null
  job_roles?: NamedRole | null
}

/** Whose account it is: among the staff, that person has a record too. */
export const isAccountOwner = (member?: MaybeOwner | null): boolean =>
  Boolean(member?.user_id) && member?.user_id === member?.business_owner_id

/** The account's owner, or somebody with the role "Owner": both are free of what binds the others. */
export function isBusinessOwnerTeamMember(member?: MaybeOwner | null, role?: NamedRole | null): boolean {
  if (!member) return false
  if (isAccountOwner(member)) return true
  return [role, member.job_role, member.role, member.job_roles].some((one) => {
    const name: unknown = one?.name
    return typeof name === 'string' && name.trim().toLowerCase() === 'owner'
  })
}

/** The owner and members without a location work everywhere. */
export const memberCanAccessLocation = (
  member: MaybeOwner & Pick<TeamMember, 'location_id'>,
  locationId?: string | null,
): boolean =>
  !locationId || !member.location_id || member.location_id === locationId || isBusinessOwnerTeamMember(member)

/** In a business where somebody other than the owner works, nobody sells without a clock-in. */
export function getClockGateDecision(
  members: readonly Pick<TeamMember, (keyof MaybeOwner & keyof TeamMember) | 'is_active'>[],
  hasActiveSession: boolean,
): ClockGateDecision {
  const active = members.filter((member) => isTrue(member.is_active))
  const others = active.filter((member) => !isBusinessOwnerTeamMember(member))
  const hasTeamMembers = others.length > 0
  return {
    hasTeamMembers,
    requiresClockIn: hasTeamMembers && !hasActiveSession,
    activeNonOwnerTeamMemberCount: others.length,
    totalActiveTeamMemberCount: active.length,
  }
}
