import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { SelectField } from '@/components/ui/form/SelectField'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useAdjustIngredientStock } from '@/hooks/queries/useIngredients'
import {
  AlreadyAdjusted,
  type Ingredient,
  type RecipeMovementType,
} from '@/services/domain/ingredient-service'
import { randomUUID } from '@/services/platform/device/random'
import { parseAmount } from '@/utils/amount'
import { isGone } from '@/utils/errors'

import { above0, getMovementIcon } from './stock'

const TYPES = [
  { value: 'purchase', label: 'Purchase' },
  { value: 'adjustment', label: 'Adjustment' },
  { value: 'production', label: 'Production' },
].map((type) => ({ ...type, icon: getMovementIcon(type.value) }))
const DIRECTIONS = [
  { value: 1, label: 'Add Stock' },
  { value: -1, label: 'Remove Stock' },
]
const EMPTY = { type: 'purchase' as RecipeMovementType, direction: 1, quantity: '', notes: '' }
const NO_QUANTITY = 'Please enter a valid quantity'

export function StockAdjustmentModal({ recipe, onClose }: { recipe: Ingredient; onClose: () => void }) {
  const [id] = useState(randomUUID)
  const form = useForm({ defaultValues: EMPTY })
  const { control } = form
  const [direction, typed] = useWatch({ control, name: ['direction', 'quantity'] })
  const adjust = useAdjustIngredientStock()
  const quantity = direction * (parseAmount(typed) ?? 0)
  const newStock = recipe.current_stock + quantity
  const unit = recipe.unit?.abbreviation ?? ''

  const save = ({ type, notes }: typeof EMPTY) =>
    adjust
      .mutateAsync({ id, recipeId: recipe.id, type, quantity, notes: notes.trim() || undefined })
      .catch((cause: unknown) => {
        throw cause instanceof AlreadyAdjusted || isGone(cause)
          ? cause
          : new Error('Failed to adjust stock. Please try again.', { cause })
      })

  return (
    <FormSheet
      form={form}
      title={`Adjust Stock - ${recipe.name}`}
      saveLabel={adjust.isPending ? 'Saving...' : 'Save'}
      cannotSave={!typed.trim() && NO_QUANTITY}
      onSave={save}
      onClose={onClose}
    >
      <Section rows>
        <SettingRow title="Current Stock" value={`${recipe.current_stock} ${unit}`} />
      </Section>
      <SelectField control={control} name="type" label="Type" look="segments" choices={TYPES} />
      <SelectField control={control} name="direction" label="Action" look="segments" choices={DIRECTIONS} />
      <AmountField
        control={control}
        name="quantity"
        label="Quantity"
        required
        placeholder="0"
        suffix={unit}
        rules={above0(NO_QUANTITY)}
      />
      <FormField
        control={control}
        name="notes"
        label="Notes (Optional)"
        placeholder="Add any notes about this adjustment..."
        multiline
      />
      <Row>
        <Label kind="strong" fill>
          New Stock Level:
        </Label>
        <Label kind="heading" tone={newStock < 0 ? 'danger' : 'primary'} figure>
          {`${newStock.toFixed(2)} ${unit}`}
        </Label>
      </Row>
    </FormSheet>
  )
}
