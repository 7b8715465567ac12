import { useState } from 'react'

import { useAuthStore } from '@/store/useAuthStore'

import { newVariationDraft, type VariationDraft } from './variation/variation-draft'
import { VariationForm } from './variation/VariationForm'

interface AddVariationModalProps {
  visible?: boolean
  itemId: string
  /** The unit that the form starts with. */
  unitId?: string | null
  unitName?: string
  unitAbbreviation?: string
  /** `onClose` follows. */
  onVariationCreated: (variation: VariationDraft) => void
  onClose: () => void
}

export function AddVariationModal({ visible = true, ...props }: AddVariationModalProps) {
  return visible ? <NewVariation {...props} /> : null
}

function NewVariation(props: AddVariationModalProps) {
  const { itemId, unitId, unitName = 'item', unitAbbreviation, onVariationCreated, onClose } = props
  const user_id = useAuthStore((state) => state.user?.id)
  const [blank] = useState(() => newVariationDraft({ name: '', item_id: itemId, unit_id: unitId, user_id }))
  return (
    <VariationForm
      mode="add"
      variation={blank}
      fallbackUnit={{ name: unitName, abbreviation: unitAbbreviation }}
      onDone={onVariationCreated}
      onClose={onClose}
    />
  )
}
