import { usePermissionGuard } from '@/components/ui/usePermissionGuard'

/** The questions to ask before a write; whoever may not is told so. */
export function useCustomerRights() {
  const may = usePermissionGuard('customers')
  return {
    mayCreate: () => may('create', "You don't have permission to create customers."),
    mayEdit: () => may('update', "You don't have permission to edit customers."),
  }
}
