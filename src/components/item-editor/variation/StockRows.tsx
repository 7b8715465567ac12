/*
 * Shows the tracking switch and the stock on hand of a variation's form, and opens the sheet that
 * adjusts the stock. Adjustments arrive from that sheet or through the listener, and both end in
 * `adjust`, which changes the form's `stock` field and stores nothing. Changes made on other
 * devices reach the same field through `useStockElsewhere`.
 */
import { useState } from 'react'
import { useController, type UseFormReturn, useWatch } from 'react-hook-form'

import { EditStockModal } from '@/components/stock/EditStockModal'
import { ManageStockFlow } from '@/components/stock/ManageStockFlow'
import { useStockAdjustmentListener } from '@/components/stock/useStockAdjustmentListener'
import { SwitchField } from '@/components/ui/form/SwitchRow'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { StockAdjustment } from '@/types/stock'

import { useStockElsewhere } from '../useStockElsewhere'
import type { UnitTexts } from './UnitBox'
import { type VariationDraft, withChangeElsewhere, withStockAdjustment } from './variation-draft'
import type { VariationFormValues } from './variation-form'

interface StockRowsProps {
  form: UseFormReturn<VariationFormValues>
  isAdding: boolean
  variation: VariationDraft
  unit: UnitTexts
}

export function StockRows({ form, isAdding, variation, unit }: StockRowsProps) {
  const { control } = form
  const isTracked = useWatch({ control, name: 'trackStock' })
  const { field: stock, fieldState } = useController({ control, name: 'stock' })
  // True once the field differs from its default, which decides below how a change from elsewhere
  // is taken in.
  const isAdjusted = fieldState.isDirty
  const [isAdjusting, setAdjusting] = useState(false)
  const { stock_quantity = 0 } = stock.value
  const abbreviation = unit.abbreviation || 'units'
  const StockSheet = isAdding ? ManageStockFlow : EditStockModal
  const untracked = isAdding ? 'Manage stock' : 'Edit stock'

  // The answer tells whether this form has taken the adjustment. One for another variation leaves
  // the field alone and gives false.
  function adjust(adjustment: StockAdjustment) {
    const isOwn = adjustment.variationId === variation.id
    if (isOwn) stock.onChange(withStockAdjustment(stock.value, adjustment))
    return isOwn
  }
  useStockAdjustmentListener(adjust)
  useStockElsewhere(variation.item_id, control, (changeOf) => {
    // `changeOf` gives a difference, not a new stock: when the stored figure falls from 10 to 8 it
    // is -2, and an adjustment not yet saved is kept.
    const shown = withChangeElsewhere(stock.value, changeOf(variation.id))
    if (isAdjusted) form.setValue('stock', shown)
    // Not a change by the user: closing must not ask about it.
    else form.resetField('stock', { defaultValue: shown })
  })

  // The sheet gets the quantity from the form instead of the variation's own, so a second
  // adjustment builds on the first: 10 becomes 15, then 20.
  return (
    <>
      <Section rows>
        <SwitchField control={control} name="trackStock" title="Track stock quantity" />
        <SettingRow
          title="Stock on hand"
          value={isTracked ? `${stock_quantity} ${abbreviation}` : untracked}
          onPress={() => setAdjusting(true)}
        />
      </Section>
      {isAdjusting && (
        <StockSheet
          variation={{ ...variation, stock_quantity }}
          unitAbbreviation={abbreviation}
          unitName={unit.name}
          onAdjusted={adjust}
          onClose={() => setAdjusting(false)}
        />
      )}
    </>
  )
}
