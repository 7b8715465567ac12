import type { JobRole, MemberPermissionOverrides, TeamMember } from '@/types/team'

const MANAGER_LEVEL = 75

const isManager = (role?: Pick<JobRole, 'name'> | null) => role?.name?.trim().toLowerCase() === 'manager'

type Member = Pick<TeamMember, 'permissions' | 'job_role_id'> & { job_role?: Pick<JobRole, 'name'> | null }

/** What the kitchen may be cooking already is taken off a ticket by managers and owners only. */
export function mayRemoveTicketLine(
  member: Member | null,
  isOwner: boolean,
  roles: Pick<JobRole, 'id' | 'name' | 'level'>[],
): boolean {
  if (!member || isOwner) return true
  const overrides = member.permissions as MemberPermissionOverrides | null
  if (overrides?.pos?.delete === true || isManager(member.job_role)) return true
  const role = roles.find(({ id }) => id === member.job_role_id)
  return role !== undefined && (isManager(role) || (role.level ?? 0) >= MANAGER_LEVEL)
}
