import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { IconButton } from '@/components/ui/IconButton'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { numberFormat } from '@/utils/number-format'

import { AddVariationModal } from '../../AddVariationModal'
import { CostSourceBadge } from '../../CostSourceBadge'
import { EditVariationModal } from '../../EditVariationModal'
import { useUnitTexts } from '../../variation/UnitBox'
import type { VariationDraft } from '../../variation/variation-draft'
import { offeredVariations } from '../item-form'
import type { ItemEditor } from '../useItemEditor'
import { StockSheet } from './stock-fields'

export function VariationsSection({ editor, description }: { editor: ItemEditor; description?: string }) {
  const { values, itemId, unit, isCreating, isRoute } = editor
  const [isAdding, setAdding] = useState(false)
  const rows = isRoute || values.variations.length > 1 ? offeredVariations(values.variations) : []
  const VariationRow = isCreating && isRoute ? ListedVariation : EditableVariation
  return (
    <Section title="Variations" description={description}>
      {rows.length > 0 && (
        <Section rows>
          {rows.map((variation) => (
            <VariationRow key={variation.id} editor={editor} variation={variation} />
          ))}
        </Section>
      )}
      <Button
        compact
        variant="secondary"
        icon="add"
        label={isCreating && isRoute ? 'Create variation' : 'Add variation'}
        onPress={() => setAdding(true)}
      />
      <AddVariationModal
        visible={isAdding}
        itemId={itemId}
        unitId={values.unitId}
        unitName={unit.name}
        unitAbbreviation={unit.abbreviation}
        onVariationCreated={editor.addVariation}
        onClose={() => setAdding(false)}
      />
    </Section>
  )
}

interface RowProps {
  editor: ItemEditor
  variation: VariationDraft
}

function ListedVariation({ editor, variation }: RowProps) {
  const { id, name, price, stock_quantity = 0, is_default } = variation
  const formatCurrency = useCurrencyFormatter()
  const remove = () => editor.removeVariation(id)
  return (
    <SettingRow
      title={name}
      subtitle={`${formatCurrency(price)} / ${stock_quantity} in stock`}
      actions={
        !is_default && (
          <IconButton bare icon="trash-outline" tone="danger" label={`Delete ${name}`} onPress={remove} />
        )
      }
    />
  )
}

function EditableVariation({ editor, variation }: RowProps) {
  const { itemId, isCreating, isRoute } = editor
  const { price, stock_quantity = 0, track_stock } = variation
  const [sheet, setSheet] = useState<'editor' | 'stock' | null>(null)
  const formatCurrency = useCurrencyFormatter()
  const unit = useUnitTexts(variation.unit_id ?? null, editor.unit)
  const name = variation.name || 'Regular'
  const close = () => setSheet(null)

  function describeStock() {
    if (isRoute) return `${numberFormat().format(stock_quantity)} on hand`
    if (track_stock) return `${stock_quantity} ${unit.abbreviation || 'units'}`
    return isCreating ? 'Manage Stock' : 'Edit Stock'
  }
  const stock = describeStock()

  return (
    <>
      <SettingRow
        title={name}
        subtitle={formatCurrency(price ?? 0)}
        trailing={isRoute ? <CostSourceBadge compact variation={variation} /> : undefined}
        actions={
          <Button
            compact
            variant="text"
            label={stock}
            accessibilityLabel={`${stock}, ${name}`}
            onPress={() => setSheet('stock')}
          />
        }
        onPress={() => setSheet('editor')}
      />
      <EditVariationModal
        visible={sheet === 'editor'}
        variation={variation}
        itemId={itemId}
        unitAbbreviation={unit.abbreviation}
        onVariationUpdated={editor.updateVariation}
        onVariationDeleted={editor.removeVariation}
        onClose={close}
      />
      {sheet === 'stock' && <StockSheet editor={editor} variation={variation} onClose={close} />}
    </>
  )
}
