import { useState } from 'react'
import { useFormState } from 'react-hook-form'

import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useUpdateItem } from '@/hooks/queries/useItemWrites'
import { useModifierGroupsForItem } from '@/hooks/queries/useModifiers'
import { useSetItemModifierGroups } from '@/hooks/queries/useModifierWrites'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import type { CatalogItem } from '@/types/catalog'
import type { ModifierGroup } from '@/types/modifier'
import { isGone, reasonOf } from '@/utils/errors'

import { mayUseBarcodes } from '../barcode-check'
import { DetailsSection } from '../fields/DetailsSection'
import { InventorySection } from '../fields/InventorySection'
import { VariationsSection } from '../fields/VariationsSection'
import type { InterruptedForm } from '../interrupted-form'
import { type ItemFormValues, toItemForm } from '../item-form'
import { ItemFormSheet } from '../ItemFormSheet'
import { uploadImage } from '../upload-image'
import { type PassedLists, useItemEditor } from '../useItemEditor'
import { DeleteItemButton } from './DeleteItemButton'
import { findProblem, hasUnsavedChanges, haveModifierGroupsChanged, toItemEdit } from './item-update'
import { ModifiersSection } from './ModifiersSection'
import { RouteSections } from './RouteSections'

interface EditItemFormProps extends PassedLists {
  /** The item as it was when the form opened. Only what differs from it is saved. */
  item: CatalogItem
  isRoute: boolean
  /** Goes on with what was entered before. */
  interrupted?: InterruptedForm
  /** After a save or a deletion. */
  onSaved: () => void
  onClose: () => void
}

const idsOf = (groups: readonly ModifierGroup[]) => groups.map(({ id }) => id)

export function EditItemForm({ item, isRoute, interrupted, onSaved, onClose, ...lists }: EditItemFormProps) {
  const itemId = item.id
  const [initial] = useState(() => toItemForm(item, isRoute))
  const editor = useItemEditor({
    ...lists,
    itemId,
    initial,
    isRoute,
    entered: interrupted?.values,
    opened: item,
    isCreating: false,
  })
  const { form, values, isRestaurant, complete, change } = editor
  const { isSubmitting } = useFormState({ control: form.control })
  const may = usePermissionGuard('inventory')
  const update = useUpdateItem()
  const linking = useSetItemModifierGroups()
  const hasModifiers = isRestaurant && !isRoute
  const storedGroups = useModifierGroupsForItem(itemId, hasModifiers).data
  // The groups as they were when the user began to change them.
  const [loadedGroups, setLoadedGroups] = useState(storedGroups)
  const groupsBefore = loadedGroups ?? storedGroups ?? []
  const hasOtherGroups = haveModifierGroupsChanged(groupsBefore, values.groups)

  const opened = complete(initial)

  async function handleSave(entered: ItemFormValues) {
    if (!may('update')) return false
    const problem = findProblem(entered, isRoute)
    if (problem) {
      showAlert(...problem)
      return false
    }
    if (!(await mayUseBarcodes(itemId, entered.variations, opened.variations))) return false

    const { pickedFile, imageUri } = entered.tile
    const uploaded = pickedFile && ((await uploadImage(pickedFile, editor)) ?? opened.tile.imageUri)
    const tile = { ...entered.tile, imageUri: pickedFile ? (uploaded ?? null) : imageUri }
    try {
      await update.mutateAsync({ id: itemId, edit: toItemEdit(item, opened, { ...entered, tile }) })
    } catch (error) {
      if (isGone(error)) throw error
      showAlert('Error', `Failed to update item. Please try again. ${JSON.stringify(reasonOf(error))}`)
      return false
    }
    if (entered.groups && hasOtherGroups) {
      await linking
        .mutateAsync({ itemId, groupIds: idsOf(entered.groups), loadedIds: idsOf(groupsBefore) })
        .catch((error) => console.error('Error saving item modifier groups:', error))
    }
    if (isRoute) showAlert('Success', 'Item updated successfully.')
    appEvents.emit('ITEM_UPDATED', { itemId })
    return true
  }

  return (
    <ItemFormSheet
      editor={editor}
      hasChanges={hasOtherGroups || hasUnsavedChanges(opened, values)}
      onSave={handleSave}
      onSaved={onSaved}
      onClose={onClose}
    >
      {isRoute ? (
        <RouteSections editor={editor} />
      ) : (
        <>
          <DetailsSection editor={editor} />
          <InventorySection editor={editor} />
          <VariationsSection editor={editor} />
        </>
      )}
      {hasModifiers && (
        <ModifiersSection
          groups={values.groups ?? storedGroups}
          onChange={(groups) => {
            if (!values.groups) setLoadedGroups(storedGroups)
            change({ groups })
          }}
        />
      )}
      <DeleteItemButton itemId={itemId} isRoute={isRoute} isSaving={isSubmitting} onDeleted={onSaved} />
    </ItemFormSheet>
  )
}
