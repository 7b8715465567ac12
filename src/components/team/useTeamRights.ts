import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { isAccountOwner } from '@/services/domain/team-owner'
import { covers, type Standing } from '@/services/domain/team-permissions/standing'
import {
  useCanEditTeam,
  useCurrentTeamMember,
  useIsBusinessOwnerMode,
  useTeamStore,
} from '@/store/useTeamStore'
import type { JobRole, TeamMember } from '@/types/team'

const DENIED = 'Access Denied'

/** What the operator may do to the team. A `can…` only answers; a `may…` is asked at a tap and says why not. */
export function useTeamRights() {
  const may = usePermissionGuard('team')
  const isOwner = useIsBusinessOwnerMode()
  const canEdit = useCanEditTeam()
  const operator = useCurrentTeamMember()
  const role = useTeamStore((state) => state.getCurrentRole())
  const hasRightsOf = (other: Standing) => isOwner || covers({ role, member: operator }, other)
  /** Also the PIN: who knows it can act in the member's name. */
  const canRule = (member: TeamMember) => canEdit && hasRightsOf({ role: member.job_role, member })

  return {
    canRule,
    canGiveRole: (other: JobRole) => hasRightsOf({ role: other }),
    /** The role of the account's owner is fixed, and nobody but the owner may change their own. */
    canChangeRole: (member: TeamMember) =>
      !isAccountOwner(member) && (isOwner || member.id !== operator?.id) && canRule(member),
    mayCreate: () => may('create', "You don't have permission to create team members.", DENIED),
    mayEdit: () => may('update', "You don't have permission to edit team members.", DENIED),
    mayCreateRole: () => may('create', "You don't have permission to create roles.", DENIED),
  }
}
