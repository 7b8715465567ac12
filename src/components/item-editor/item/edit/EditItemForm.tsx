import { useState } from 'react'
import { useFormState } from 'react-hook-form'

import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useUpdateItem } from '@/hooks/queries/useItemWrites'
import { useModifierGroupsForItem } from '@/hooks/queries/useModifiers'
import { useSetItemModifierGroups } from '@/hooks/queries/useModifierWrites'
import { useAuth } from '@/hooks/useAuth'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import type { CatalogItem } from '@/types/catalog'
import type { ModifierGroup } from '@/types/modifier'
import { reasonOf } from '@/utils/errors'

import { DetailsSection } from '../fields/DetailsSection'
import { InventorySection } from '../fields/InventorySection'
import { VariationsSection } from '../fields/VariationsSection'
import { type ItemFormValues, toItemForm } from '../item-form'
import { ItemFormSheet } from '../ItemFormSheet'
import { uploadImage } from '../upload-image'
import { type PassedLists, useItemEditor } from '../useItemEditor'
import { DeleteItemButton } from './DeleteItemButton'
import { findProblem, hasUnsavedChanges, haveModifierGroupsChanged, toItemChanges } from './item-update'
import { ModifiersSection } from './ModifiersSection'
import { RouteSections } from './RouteSections'

interface EditItemFormProps extends PassedLists {
  /** As the form was opened with it: what differs from it is saved. */
  item: CatalogItem
  isRoute: boolean
  /** After a save or a deletion. */
  onSaved: () => void
  onClose: () => void
}

const idsOf = (groups: readonly ModifierGroup[]) => groups.map(({ id }) => id)

export function EditItemForm({ item, isRoute, onSaved, onClose, ...lists }: EditItemFormProps) {
  const itemId = item.id
  const [initial] = useState(() => toItemForm(item, isRoute))
  const editor = useItemEditor({
    ...{ ...lists, itemId, initial, isRoute },
    isCreating: false,
    itemRecipeId: item.recipe_id,
  })
  const { form, values, isRestaurant, complete, change } = editor
  const { isSubmitting } = useFormState({ control: form.control })
  const userId = useAuth().user?.id
  const may = usePermissionGuard('inventory')
  const update = useUpdateItem()
  const linking = useSetItemModifierGroups()
  const hasModifiers = isRestaurant && !isRoute
  const storedGroups = useModifierGroupsForItem(itemId, hasModifiers).data
  // As they were when the user began to change them, whatever is read later.
  const [loadedGroups, setLoadedGroups] = useState(storedGroups)
  const hasOtherGroups = haveModifierGroupsChanged(loadedGroups ?? [], values.groups)

  async function handleSave(entered: ItemFormValues) {
    if (!may('update')) return false
    const problem = findProblem(entered, isRoute)
    if (problem) {
      showAlert(...problem)
      return false
    }

    const { pickedFile } = entered.tile
    const image_url = pickedFile && (await uploadImage(pickedFile, editor))
    const data = { ...toItemChanges(item, entered), user_id: userId, ...(image_url && { image_url }) }
    try {
      await update.mutateAsync({ id: itemId, data })
    } catch (error) {
      showAlert('Error', `Failed to update item. Please try again. ${JSON.stringify(reasonOf(error))}`)
      return false
    }
    if (entered.groups && hasOtherGroups) {
      await linking
        .mutateAsync({ itemId, groupIds: idsOf(entered.groups), loadedIds: idsOf(loadedGroups ?? []) })
        .catch((error) => console.error('Error saving item modifier groups:', error))
    }
    if (isRoute) showAlert('Success', 'Item updated successfully.')
    appEvents.emit('ITEM_UPDATED', { itemId })
    return true
  }

  return (
    <ItemFormSheet
      editor={editor}
      hasChanges={hasOtherGroups || hasUnsavedChanges(complete(initial), values)}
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
