import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useCreateUnit } from '@/hooks/queries/useUnitWrites'
import { showAlert } from '@/services/platform/device/alert'
import { useAuthStore } from '@/store/useAuthStore'
import type { Unit } from '@/types/catalog'

type UnitFields = Pick<Unit, 'name' | 'abbreviation' | 'category' | 'precision'>

/** A standard unit, too, is stored as the owner's own: its precision can then be changed for this shop alone. */
export function useStoreUnit(failure: (error: unknown) => string) {
  const userId = useAuthStore((state) => state.user?.id)
  const may = usePermissionGuard('inventory')
  const { mutateAsync, isPending } = useCreateUnit()

  /** Null when nothing was stored; the operator has been told why. */
  async function store({ name, abbreviation, category, precision }: UnitFields): Promise<Unit | null> {
    const refuse = (message: string) => {
      showAlert('Error', message)
      return null
    }
    if (!userId) return refuse('User not found, cannot create unit.')
    if (!may('create')) return null
    const own = { user_id: userId, is_system: false, is_active: true }
    return mutateAsync({ name, abbreviation, category, precision, ...own }).catch((error) =>
      refuse(failure(error)),
    )
  }

  return { store, isStoring: isPending }
}
