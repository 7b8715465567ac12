import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useHasPermission } from '@/store/useTeamStore'

/** The questions to ask before a write; whoever may not is told so. */
export function useCustomerRights() {
  const may = usePermissionGuard('customers')
  const hasPermission = useHasPermission()
  return {
    // Whoever sells enters customers at the counter, and need not wait for the next sale to enter one.
    mayCreate: () =>
      hasPermission('pos', 'create') || may('create', "You don't have permission to create customers."),
    mayEdit: () => may('update', "You don't have permission to edit customers."),
  }
}
