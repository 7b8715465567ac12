import type { JobRole, TeamMember } from '@/types/team'
import { useTeamStore } from '@/store/useTeamStore'

import { isBusinessOwnerTeamMember } from '../team-owner'
import { teamService } from '@/services/domain/team-service'

const MANAGER_LEVEL = 80

/** Protected discounts are the owner's and the managers' to give. */
export function mayApproveDiscount(member: TeamMember, roles: JobRole[]): boolean {
  const role = member.job_role ?? roles.find(({ id }) => id === member.job_role_id)
  return (
    isBusinessOwnerTeamMember(member, role) ||
    role?.name?.trim().toLowerCase() === 'manager' ||
    (role?.level ?? 0) >= MANAGER_LEVEL
  )
}

export async function approvesDiscount(pin: string): Promise<boolean> {
  const member = await teamService.authenticateWithPin(pin)
  return member !== null && mayApproveDiscount(member, useTeamStore.getState().jobRoles)
}
