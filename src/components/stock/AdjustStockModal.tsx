import type { StockAdjustmentType } from '@/types/stock'
import { keepDecimal } from '@/utils/typed-decimal'

import { type AmountRules, AmountSheet } from './sheets/AmountSheet'
import { REASONS, type StockSheetProps } from './stock-adjustment'

const RULES: AmountRules = {
  filter: keepDecimal,
  noNumber: ['Invalid Input', 'Please enter a valid positive quantity.'],
  tooMuch: ['Insufficient Stock', 'Cannot remove more stock than available.'],
}

interface AdjustStockModalProps extends StockSheetProps {
  /** Without one the amount is added. */
  adjustmentType?: StockAdjustmentType
}

/** The amount for a reason that was chosen beforehand. Mounted only while it is open. */
export function AdjustStockModal({ adjustmentType: type, ...sheet }: AdjustStockModalProps) {
  const { title, inputLabel } = type ? REASONS[type] : { title: 'Adjust Stock', inputLabel: 'Adjust by' }
  return (
    <AmountSheet {...sheet} type={type ?? 'received'} title={title} inputLabel={inputLabel} rules={RULES} />
  )
}
