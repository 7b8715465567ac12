import { useLocalSearchParams } from 'expo-router'

import { AddressedVariation } from '@/components/stock/AddressedVariation'
import { handleBack } from '@/services/domain/app-functions'
import { appEvents } from '@/services/platform/events'

import { AddVariationModal } from './AddVariationModal'
import { EditVariationModal } from './EditVariationModal'
import { useVariationStore } from './useVariationStore'
import { toVariationDraft } from './variation/variation-draft'

export function AddVariation() {
  const { itemId = '', unitId } = useLocalSearchParams<{ itemId?: string; unitId?: string }>()
  const { store } = useVariationStore()
  return (
    <AddVariationModal
      itemId={itemId}
      unitId={unitId || null}
      onVariationCreated={(added) =>
        void (
          appEvents.offer('VARIATION_CREATED_EVENT', added) || store(itemId, (shown) => [...shown, added])
        )
      }
      onClose={handleBack}
    />
  )
}

export function EditVariation() {
  const { unitAbbreviation } = useLocalSearchParams<{ unitAbbreviation?: string }>()
  const { store } = useVariationStore()
  return (
    <AddressedVariation title="Edit variation">
      {(variation) => (
        <EditVariationModal
          variation={toVariationDraft(variation)}
          itemId={variation.item_id}
          unitAbbreviation={unitAbbreviation}
          onVariationUpdated={(updated) =>
            void (
              appEvents.offer('VARIATION_UPDATED_EVENT', updated) ||
              store(variation.item_id, (shown) => shown.map((one) => (one.id === updated.id ? updated : one)))
            )
          }
          onVariationDeleted={(removed) =>
            void (
              appEvents.offer('VARIATION_DELETED_EVENT', removed) ||
              store(variation.item_id, (shown) => shown.filter(({ id }) => id !== removed))
            )
          }
          onClose={handleBack}
        />
      )}
    </AddressedVariation>
  )
}
