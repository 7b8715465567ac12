import { useState } from 'react'

import type { StockAdjustmentType } from '@/types/stock'

import { AdjustStockModal } from './AdjustStockModal'
import { ManageStockModal } from './ManageStockModal'
import type { StockSheetProps } from './stock-adjustment'

/** For the forms that create: the sheet of reasons, then that of the amount. Mounted only while it is open. */
export function ManageStockFlow(sheet: StockSheetProps) {
  const [type, setType] = useState<StockAdjustmentType | null>(null)
  if (type) return <AdjustStockModal {...sheet} adjustmentType={type} />
  return <ManageStockModal {...sheet} onAdjustStock={setType} />
}
