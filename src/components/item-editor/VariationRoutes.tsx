import { useLocalSearchParams } from 'expo-router'

import { AddressedVariation } from '@/components/stock/AddressedVariation'
import { handleBack } from '@/services/domain/app-functions'
import { appEvents } from '@/services/platform/events'

import { AddVariationModal } from './AddVariationModal'
import { EditVariationModal } from './EditVariationModal'
import { toVariationDraft } from './variation/variation-draft'

export function AddVariation() {
  const { itemId = '', unitId } = useLocalSearchParams<{ itemId?: string; unitId?: string }>()
  return (
    <AddVariationModal
      itemId={itemId}
      unitId={unitId || null}
      onVariationCreated={(variation) => appEvents.emit('VARIATION_CREATED_EVENT', variation)}
      onClose={handleBack}
    />
  )
}

export function EditVariation() {
  const { unitAbbreviation } = useLocalSearchParams<{ unitAbbreviation?: string }>()
  return (
    <AddressedVariation title="Edit variation">
      {(variation) => (
        <EditVariationModal
          variation={toVariationDraft(variation)}
          itemId={variation.item_id}
          unitAbbreviation={unitAbbreviation}
          onVariationUpdated={(updated) => appEvents.emit('VARIATION_UPDATED_EVENT', updated)}
          onVariationDeleted={(id) => appEvents.emit('VARIATION_DELETED_EVENT', id)}
          onClose={handleBack}
        />
      )}
    </AddressedVariation>
  )
}
