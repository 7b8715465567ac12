import { useEffect, useEffectEvent, useState } from 'react'

import { CreateItemModal } from '@/components/item-editor/CreateItemModal'
import { EditItemModal } from '@/components/item-editor/EditItemModal'
import { MAY_NOT_EDIT, useEditedItem } from '@/components/item-editor/useEditedItem'
import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { LoadFailed } from '@/components/ui/list/QueryView'
import { RestrictedView } from '@/components/ui/RestrictedView'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useDeactivatedItems } from '@/hooks/queries/useItems'
import {
  usePreloadedCategories,
  usePreloadedItems,
  usePreloadedUnits,
} from '@/hooks/queries/usePreloadedCatalog'
import { showAlert } from '@/services/platform/device/alert'
import { useAppStore } from '@/store/useAppStore'

import { BulkImportModal } from './BulkImportModal'
import { FAILED_TITLE, ItemList } from './tab/ItemList'
import { useInventoryRights } from './tab/useInventoryRights'

const MAY_NOT_CREATE = "You don't have permission to create inventory items."

export function ItemsTab() {
  const includeInactive = useAppStore(({ filters }) => filters.includeInactive)
  const [areDeactivated, showDeactivated] = useState(false)
  const forSale = usePreloadedItems({ includeInactive })
  const deactivated = useDeactivatedItems(areDeactivated)
  const items = areDeactivated ? deactivated : forSale
  const categories = usePreloadedCategories({ includeInactive: true }).data
  const units = usePreloadedUnits({ includeInactive: true }).data
  const { canRead, canCreate, canEdit } = useInventoryRights()
  const may = usePermissionGuard('inventory')
  const [open, setOpen] = useState<'create' | 'import' | null>(null)
  const edited = useEditedItem()

  async function refresh() {
    // After a save, a form has already started to read.
    const { error } = await items.refetch({ cancelRefetch: false })
    if (!error) return
    console.error('[ItemsTab] Refresh failed:', error)
    showAlert('Error', 'Could not refresh items.')
  }
  const show = (form: typeof open) => may('create', MAY_NOT_CREATE) && setOpen(form)
  const close = () => setOpen(null)
  const form = open ? 'create' : edited.item && 'update'
  // Closed, not hidden: otherwise it would come back over another screen, with the next operator who may create.
  if (open && !canCreate) close()
  if (edited.item && !canEdit) edited.close()
  const tellWhyClosed = useEffectEvent((closed: 'create' | 'update') => {
    if (closed === 'create' && !canCreate) may('create', MAY_NOT_CREATE)
    if (closed === 'update' && !canEdit) may('update', MAY_NOT_EDIT)
  })
  useEffect(() => (form ? () => tellWhyClosed(form) : undefined), [form])

  if (!canRead) {
    if (!items.isError) return <RestrictedView resource="inventory" />
    return <LoadFailed title={FAILED_TITLE} retryLabel="Retry" error={items.error} onRetry={items.refetch} />
  }
  return (
    <Column fill gap={0}>
      <ScreenHeader
        title="All Items"
        actions={
          canCreate && (
            <>
              <Button
                compact
                variant="secondary"
                icon="cloud-upload-outline"
                label="Import"
                onPress={() => show('import')}
              />
              <Button compact icon="add" label="Create" onPress={() => show('create')} />
            </>
          )
        }
      />
      <ItemList
        query={{ ...items, refetch: refresh }}
        canEdit={canEdit}
        areDeactivated={areDeactivated}
        onShowDeactivated={showDeactivated}
        onEdit={edited.open}
      />
      <CreateItemModal isVisible={open === 'create'} onClose={close} onItemCreated={refresh} />
      {/* It brings its items into the list itself: a refresh here would read the catalog twice. */}
      <BulkImportModal isVisible={open === 'import'} onClose={close} />
      <EditItemModal
        isVisible
        item={edited.item}
        passedCategories={categories}
        passedUnits={units}
        onClose={edited.close}
        onItemUpdated={refresh}
      />
    </Column>
  )
}
