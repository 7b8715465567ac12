import { useState } from 'react'

import { confirm } from '@/components/ui/confirm'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useCreateItem } from '@/hooks/queries/useItemWrites'
import { useAuth } from '@/hooks/useAuth'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { reasonOf } from '@/utils/errors'

import { mayUseBarcodes } from '../barcode-check'
import { DetailsSection } from '../fields/DetailsSection'
import { InventorySection } from '../fields/InventorySection'
import { VariationsSection } from '../fields/VariationsSection'
import type { InterruptedForm } from '../interrupted-form'
import { blankItemForm, type ItemFormValues } from '../item-form'
import { ItemFormSheet } from '../ItemFormSheet'
import { uploadImage } from '../upload-image'
import { useItemEditor } from '../useItemEditor'
import { findProblem, hasEntries, toNewItem } from './new-item'
import { useProductLookup } from './useProductLookup'

const WITHOUT_IMAGE = {
  title: 'Image Upload Failed',
  message: 'Would you like to continue creating the item without an image?',
  confirmText: 'Continue',
}

interface CreateItemFormProps {
  isRoute: boolean
  /** Goes on with what was entered before. */
  interrupted?: InterruptedForm
  onSaved: (categoryId: string | null) => void
  onClose: () => void
}

/** Mounted only while it is open. Its ids are made once, so that a second Save completes a failed first. */
export function CreateItemForm({ isRoute, interrupted, onSaved, onClose }: CreateItemFormProps) {
  const [itemId] = useState(() => interrupted?.itemId ?? randomUUID())
  const [initial] = useState(blankItemForm)
  const editor = useItemEditor({ itemId, initial, entered: interrupted?.values, isCreating: true, isRoute })
  const lookup = useProductLookup(editor)
  const userId = useAuth().user?.id
  const may = usePermissionGuard('inventory')
  const creation = useCreateItem(isRoute ? 'Item created successfully' : undefined)

  function refuse(message: string, field?: keyof ItemFormValues) {
    showAlert('Error', message, [{ text: 'OK', onPress: () => field && editor.form.setFocus(field) }])
    return false
  }

  async function handleSave(values: ItemFormValues) {
    if (!may('create')) return false
    const problem = findProblem(values, isRoute, userId)
    if (problem) return refuse(...problem)
    if (!(await mayUseBarcodes(itemId, values.variations))) return false

    const { pickedFile, imageUri } = values.tile
    const image_url = pickedFile ? await uploadImage(pickedFile, editor) : imageUri
    if (pickedFile && !image_url && !(await confirm(WITHOUT_IMAGE))) return false

    return creation.mutateAsync({ ...toNewItem(values), id: itemId, user_id: userId, image_url }).then(
      () => true,
      (error) => refuse(`Failed to create item: ${JSON.stringify(reasonOf(error, 'Unknown error'))}`),
    )
  }

  return (
    <ItemFormSheet
      editor={editor}
      hasChanges={hasEntries(editor.values)}
      onSave={handleSave}
      onSaved={() => onSaved(editor.values.categoryId)}
      onClose={onClose}
    >
      <DetailsSection editor={editor} />
      <InventorySection editor={editor} lookup={isRoute ? undefined : lookup} />
      <VariationsSection editor={editor} />
    </ItemFormSheet>
  )
}
