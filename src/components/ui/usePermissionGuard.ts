import { showAlert } from '@/services/platform/device/alert'
import { useHasPermission, useIsOwner } from '@/store/useTeamStore'
import type { PermissionAction, PermissionResource } from '@/types/team'

/**
 * Gives the question to ask at a tap, before a write: `if (!may('delete', 'You don't have …')) return`. Whoever
 * operates the register at that moment is meant, and is told why not.
 */
export function usePermissionGuard<Resource extends PermissionResource>(resource: Resource) {
  const hasPermission = useHasPermission()
  return (
    action: PermissionAction<Resource>,
    message = "You don't have permission to do this.",
    title = 'Access Restricted',
  ): boolean => {
    const isAllowed = hasPermission(resource, action as PermissionAction)
    if (!isAllowed) showAlert(title, message, [{ text: 'OK' }])
    return isAllowed
  }
}

/** The same question for what no right is enough for. */
export function useOwnerGuard() {
  const isOwner = useIsOwner()
  return (): boolean => {
    const isAllowed = isOwner()
    if (!isAllowed) showAlert('Access Restricted', 'Only the business owner can do this.', [{ text: 'OK' }])
    return isAllowed
  }
}
