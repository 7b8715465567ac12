/*
 * Lets the user change or remove one variation of an item and passes the outcome to the caller;
 * nothing is stored here. The editor holds on to the variation it opened with, gives it to the
 * form, and adds a delete button that asks before it reports the id.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'

import type { VariationDraft } from './variation/variation-draft'
import { VariationForm } from './variation/VariationForm'

interface EditVariationModalProps {
  visible?: boolean
  /** Read once, when the editor opens. */
  variation: VariationDraft | null | undefined
  itemId: string
  /** The item's unit, for a variation without one. */
  unitAbbreviation?: string
  /** `onClose` follows both. */
  onVariationUpdated: (variation: VariationDraft) => void
  onVariationDeleted: (variationId: string) => void
  onClose: () => void
}

export function EditVariationModal({ visible = true, variation, ...props }: EditVariationModalProps) {
  return visible && variation ? <Editor key={variation.id} variation={variation} {...props} /> : null
}

function Editor(props: EditVariationModalProps & { variation: VariationDraft }) {
  const { itemId, unitAbbreviation, onVariationUpdated, onVariationDeleted, onClose } = props
  const may = usePermissionGuard('inventory')
  // The state is not written again, so a new `variation` prop with the same id does not disturb
  // the open form. The `itemId` given here replaces the one in the draft.
  const [variation] = useState({ ...props.variation, item_id: itemId })

  async function remove() {
    // A variation marked `isNew` can be dropped without the right to delete. For others the right
    // is checked before the question is asked.
    if (!variation.isNew && !may('delete', "You don't have permission to delete variations.")) return
    const isSure = await confirm({
      title: 'Delete Variation',
      message: 'Are you sure you want to delete this variation?',
      confirmText: 'Delete',
      isDestructive: true,
    })
    if (!isSure) return
    onVariationDeleted(variation.id)
    onClose()
  }

  return (
    <VariationForm
      mode="edit"
      variation={variation}
      fallbackUnit={{ abbreviation: unitAbbreviation }}
      onDone={onVariationUpdated}
      onClose={onClose}
    >
      <Button variant="danger" label="Delete variation" onPress={remove} />
    </VariationForm>
  )
}
