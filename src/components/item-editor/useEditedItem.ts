import { useState } from 'react'

import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import type { CatalogItem } from '@/types/catalog'

export const MAY_NOT_EDIT =
  "You don't have permission to edit items. Only owners and managers can edit existing items."

/** The row of a list that is open in `EditItemModal`. Whoever may not edit is told so, and nothing opens. */
export function useEditedItem() {
  const may = usePermissionGuard('inventory')
  const [item, setItem] = useState<CatalogItem | null>(null)
  return {
    item,
    open: (tapped: CatalogItem) => may('update', MAY_NOT_EDIT) && setItem(tapped),
    close: () => setItem(null),
  }
}
