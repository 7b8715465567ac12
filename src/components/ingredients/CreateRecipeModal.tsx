import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { PressField } from '@/components/ui/form/Field'
import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { UnitSelectionModal } from '@/components/units/UnitSelectionModal'
import { useCatalogScope } from '@/hooks/queries/catalog-list'
import { useCreateIngredient } from '@/hooks/queries/useIngredients'
import { useUnits } from '@/hooks/queries/useUnits'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { randomUUID } from '@/services/platform/device/random'
import type { Unit } from '@/types/catalog'
import { parseAmount } from '@/utils/amount'

import { above0 } from './stock'

const EMPTY = { name: '', description: '', cost: '', quantity: '' }

export function CreateRecipeModal({ onClose }: { onClose: () => void }) {
  const [id] = useState(randomUUID)
  const form = useForm({ defaultValues: EMPTY })
  const { control } = form
  const texts = useWatch({ control, name: ['name', 'cost', 'quantity'] })
  const [cost, quantity] = [parseAmount(texts[1]), parseAmount(texts[2])]
  const [unit, setUnit] = useState<Unit | null>(null)
  const [isPicking, setPicking] = useState(false)
  const units = useUnits({ userId: useCatalogScope().userId })
  const create = useCreateIngredient()
  const money = useCurrencyFormatter()

  const save = ({ name, description }: typeof EMPTY) =>
    create
      .mutateAsync({
        id,
        name: name.trim(),
        description: description.trim() || null,
        cost: cost!,
        quantity: quantity!,
        unit_id: unit?.id ?? null,
      })
      .catch((cause: unknown) => {
        throw new Error('Failed to create recipe. Please try again.', { cause })
      })

  const lacks = ['Recipe name is required', 'Please enter a valid cost', 'Please enter a valid quantity']
  return (
    <FormSheet
      form={form}
      title="Create Ingredient"
      saveLabel="Create"
      cannotSave={lacks.find((_, index) => !texts[index]?.trim()) ?? (!unit && 'Please select a unit')}
      onSave={save}
      onClose={onClose}
    >
      <FormField
        control={control}
        name="name"
        label="Ingredient Name"
        required
        placeholder="e.g., Flour, Sugar, Tomato Sauce"
      />
      <FormField
        control={control}
        name="description"
        label="Description"
        placeholder="Optional description"
        multiline
      />
      <Row>
        <AmountField
          control={control}
          name="cost"
          label="Total Cost"
          required
          fill
          placeholder="0.00"
          rules={above0(lacks[1]!)}
        />
        <AmountField
          control={control}
          name="quantity"
          label="Quantity"
          required
          fill
          placeholder="0"
          rules={above0(lacks[2]!)}
        />
      </Row>
      <PressField
        label="Unit"
        required
        placeholder="Select unit"
        text={unit && `${unit.name} (${unit.abbreviation})`}
        onPress={() => setPicking(true)}
      />
      {unit && cost && quantity ? (
        <Notice text={`Cost per ${unit.abbreviation}: ${money(cost / quantity)}`} />
      ) : null}
      {isPicking && (
        <UnitSelectionModal
          visible
          units={units.data ?? []}
          selectedUnit={unit}
          onSelectUnit={setUnit}
          onClose={() => setPicking(false)}
        />
      )}
    </FormSheet>
  )
}
