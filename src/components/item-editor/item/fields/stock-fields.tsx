import { useState } from 'react'

import { EditStockModal } from '@/components/stock/EditStockModal'
import { ManageStockFlow } from '@/components/stock/ManageStockFlow'
import { findStockProblem, type StockSubject } from '@/components/stock/stock-adjustment'
import { AmountField } from '@/components/ui/form/FormField'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { parseAmount } from '@/utils/amount'

import { filterQuantity } from '../../variation/variation-form'
import type { ItemEditor } from '../useItemEditor'

interface StockSheetProps {
  editor: ItemEditor
  variation: StockSubject['variation']
  onClose: () => void
}

export function StockSheet({ editor: { isCreating, unit, adjustStock }, ...sheet }: StockSheetProps) {
  const Sheet = isCreating ? ManageStockFlow : EditStockModal
  return (
    <Sheet {...sheet} unitAbbreviation={unit.abbreviation} unitName={unit.name} onAdjusted={adjustStock} />
  )
}

/** The first stock is typed. A stored one is adjusted, since other registers are selling it. */
export function StockField({ editor }: { editor: ItemEditor }) {
  const { form, values, itemId, isCreating, unit } = editor
  const [isAdjusting, setAdjusting] = useState(false)
  if (!values.trackStock) return null
  if (isCreating) {
    return (
      <AmountField
        control={form.control}
        name="stock"
        label="Stock quantity"
        keyboardType="number-pad"
        filter={filterQuantity}
        rules={{ validate: (_, { stock }) => findStockProblem(parseAmount(stock) ?? 0) ?? true }}
      />
    )
  }

  const ownStock = { id: itemId, item_id: itemId, name: values.name, stock_quantity: Number(values.stock) }
  const variation = values.variations[0] ?? ownStock
  return (
    <>
      <Section rows>
        <SettingRow
          title="Stock quantity"
          subtitle="Tap to manage stock"
          value={`${variation.stock_quantity ?? 0} ${unit.abbreviation || 'units'}`}
          onPress={() => setAdjusting(true)}
        />
      </Section>
      {isAdjusting && (
        <StockSheet editor={editor} variation={variation} onClose={() => setAdjusting(false)} />
      )}
    </>
  )
}
