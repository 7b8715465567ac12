import type { JobRole, TeamMember } from '@/types/team'

import { isBusinessOwnerTeamMember } from '../team-owner'
import { resolveBuiltInRoleKey } from './index'

const MANAGER_LEVEL = 80

/** A manager's role, or one that stands as high. */
export const isManagerial = (role?: Pick<JobRole, 'name' | 'level'> | null): boolean =>
  resolveBuiltInRoleKey(role?.name) === 'manager' || (role?.level ?? 0) >= MANAGER_LEVEL

/** A protected step goes on with the PIN of the owner, a manager, or somebody who stands as high as one. */
export function canApprove(member: TeamMember, roles: readonly JobRole[]): boolean {
  const role = member.job_role ?? roles.find(({ id }) => id === member.job_role_id)
  return isBusinessOwnerTeamMember(member, role) || isManagerial(role)
}
