import { useLocalSearchParams } from 'expo-router'

import { handleBack } from '@/services/domain/app-functions'
import { appEvents } from '@/services/platform/events'
import type { StockAdjustment } from '@/types/stock'

import { AddressedVariation } from './AddressedVariation'
import { AdjustStockModal } from './AdjustStockModal'
import { EditStockModal } from './EditStockModal'
import { ManageStockFlow } from './ManageStockFlow'
import { isReason, STOCK_ADJUSTED_EVENT } from './stock-adjustment'

const answers = {
  onAdjusted: (adjustment: StockAdjustment) => appEvents.emit(STOCK_ADJUSTED_EVENT, adjustment),
  onClose: handleBack,
}

export function ManageStock() {
  return (
    <AddressedVariation title="Manage stock">
      {(variation) => <ManageStockFlow variation={variation} {...answers} />}
    </AddressedVariation>
  )
}

export function EditStock() {
  return (
    <AddressedVariation title="Manage stock">
      {(variation) => <EditStockModal variation={variation} {...answers} />}
    </AddressedVariation>
  )
}

export function AdjustStock() {
  const { adjustmentType } = useLocalSearchParams<{ adjustmentType?: string }>()
  const type = isReason(adjustmentType) ? adjustmentType : undefined
  return (
    <AddressedVariation title="Adjust Stock">
      {(variation) => <AdjustStockModal variation={variation} adjustmentType={type} {...answers} />}
    </AddressedVariation>
  )
}
