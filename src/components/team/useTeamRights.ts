import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { resolveBuiltInRoleKey } from '@/services/domain/team-permissions'
import { showAlert } from '@/services/platform/device/alert'
import { useCanEditTeam, useIsBusinessOwnerMode } from '@/store/useTeamStore'

const DENIED = 'Access Denied'

/** What the operator may do to the team. A `can…` only answers; a `may…` is asked at a tap and says why not. */
export function useTeamRights() {
  const may = usePermissionGuard('team')
  const isOwner = useIsBusinessOwnerMode()
  const canEdit = useCanEditTeam()
  // Whoever holds a role named "Owner" is the owner.
  const canGiveRole = (name?: string) => isOwner || resolveBuiltInRoleKey(name) !== 'owner'

  return {
    canSeePin: (isOwnersPin: boolean) => (isOwnersPin ? isOwner : canEdit),
    canGiveRole,
    mayCreate: () => may('create', "You don't have permission to create team members.", DENIED),
    mayEdit: () => may('update', "You don't have permission to edit team members.", DENIED),
    mayCreateRole: () => may('create', "You don't have permission to create roles.", DENIED),
    mayGiveRole(name?: string) {
      if (canGiveRole(name)) return true
      showAlert(DENIED, 'Only the business owner can create or give the Owner role.')
      return false
    },
  }
}
