import { useLocalSearchParams } from 'expo-router'

import { useVariationStore } from '@/components/item-editor/useVariationStore'
import { handleBack } from '@/services/domain/app-functions'
import { appEvents } from '@/services/platform/events'
import type { StockAdjustment } from '@/types/stock'

import { AddressedVariation } from './AddressedVariation'
import { AdjustStockModal } from './AdjustStockModal'
import { EditStockModal } from './EditStockModal'
import { ManageStockFlow } from './ManageStockFlow'
import { isReason, STOCK_ADJUSTED_EVENT } from './stock-adjustment'

/** The form of the item takes the adjustment while it is open beneath. */
function useAnswers() {
  const { storeStock } = useVariationStore()
  return {
    onAdjusted: (adjustment: StockAdjustment) =>
      void (appEvents.offer(STOCK_ADJUSTED_EVENT, adjustment) || storeStock(adjustment)),
    onClose: handleBack,
  }
}

export function ManageStock() {
  const answers = useAnswers()
  return (
    <AddressedVariation title="Manage stock">
      {(variation) => <ManageStockFlow variation={variation} {...answers} />}
    </AddressedVariation>
  )
}

export function EditStock() {
  const answers = useAnswers()
  return (
    <AddressedVariation title="Manage stock">
      {(variation) => <EditStockModal variation={variation} {...answers} />}
    </AddressedVariation>
  )
}

export function AdjustStock() {
  const { adjustmentType } = useLocalSearchParams<{ adjustmentType?: string }>()
  const type = isReason(adjustmentType) ? adjustmentType : undefined
  const answers = useAnswers()
  return (
    <AddressedVariation title="Adjust Stock">
      {(variation) => <AdjustStockModal variation={variation} adjustmentType={type} {...answers} />}
    </AddressedVariation>
  )
}
