import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useHasPermission } from '@/store/useTeamStore'

/** To be asked before a write. An operator without the right is told so. */
export function useCustomerRights() {
  const may = usePermissionGuard('customers')
  const hasPermission = useHasPermission()
  return {
    // Whoever may sell may add a customer during a sale, and so here too.
    mayCreate: () =>
      hasPermission('pos', 'create') || may('create', "You don't have permission to create customers."),
    mayEdit: () => may('update', "You don't have permission to edit customers."),
  }
}
