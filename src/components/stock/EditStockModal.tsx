import { useState } from 'react'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Page } from '@/components/ui/screen/Screen'
import type { StockAdjustmentType } from '@/types/stock'
import { keepNumeric } from '@/utils/typed-decimal'

import { type AmountRules, AmountSheet } from './sheets/AmountSheet'
import { Reasons } from './sheets/Reasons'
import { REASONS, type StockSheetProps } from './stock-adjustment'

const RULES: AmountRules = {
  filter: keepNumeric,
  noNumber: ['Invalid quantity', 'Please enter a valid number'],
  tooMuch: ['Insufficient stock', 'Cannot remove more than current stock'],
}

/** A reason, then its amount. Mounted only while it is open. */
export function EditStockModal(sheet: StockSheetProps) {
  const [type, setType] = useState<StockAdjustmentType | null>(null)
  if (type) {
    const { label, inputLabel } = REASONS[type]
    return (
      <AmountSheet
        {...sheet}
        type={type}
        title={label}
        inputLabel={inputLabel}
        rules={RULES}
        onBack={() => setType(null)}
      />
    )
  }
  return (
    <CenteredModalSheet visible fitsContent size="compact" title="Manage stock" onClose={sheet.onClose}>
      <Page>
        <Reasons onPick={setType} />
      </Page>
    </CenteredModalSheet>
  )
}
