import { useTeamStore } from '@/store/useTeamStore'

import { canApprove } from '@/services/domain/team-permissions/approver'
import { teamService } from '@/services/domain/team-service'

/** Protected discounts are the owner's and the managers' to give. */
export async function approvesDiscount(pin: string): Promise<boolean> {
  const member = await teamService.authenticateWithPin(pin)
  return member !== null && canApprove(member, useTeamStore.getState().jobRoles)
}
