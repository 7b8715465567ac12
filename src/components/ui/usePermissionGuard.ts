import { showAlert } from '@/services/platform/device/alert'
import { useHasPermission, useIsOwner } from '@/store/useTeamStore'
import type { PermissionAction, PermissionResource } from '@/types/team'

/**
 * Returns a check to call at a tap, before a write: `if (!may('delete', 'You don't have …')) return`. It is about
 * whoever is at the register at that moment, and tells them why not.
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

/** The same for what only the owner may do. */
export function useOwnerGuard() {
  const isOwner = useIsOwner()
  return (): boolean => {
    const isAllowed = isOwner()
    if (!isAllowed) showAlert('Access Restricted', 'Only the business owner can do this.', [{ text: 'OK' }])
    return isAllowed
  }
}
