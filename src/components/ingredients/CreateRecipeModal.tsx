/*
 * Creates an ingredient from a name, a total cost, a quantity and a unit. The typed texts live in
 * the form, while the unit is separate state because it is picked in a modal of its own; saving
 * joins the two. The watched texts feed the check for missing input and the preview of the unit
 * cost. Numbers are guarded twice: findLack stops blank text, and the field rules judge what was
 * typed.
 */
import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { PressField } from '@/components/ui/form/Field'
import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { UnitSelectionModal } from '@/components/units/UnitSelectionModal'
import { useCreateIngredient } from '@/hooks/queries/useIngredients'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { randomUUID } from '@/services/platform/device/random'
import type { Unit } from '@/types/catalog'
import { parseAmount } from '@/utils/amount'

import { above0 } from './stock'

const EMPTY = { name: '', description: '', cost: '', quantity: '' }
/**
 * Used for a blank field and by the field's rule, so both cases read the same.
 */
const NO_COST = 'Please enter a valid cost'
const NO_QUANTITY = 'Please enter a valid quantity'

export function CreateRecipeModal({ onClose }: { onClose: () => void }) {
  // Kept for the life of the modal, so a new try after a failed save names the same ingredient,
  // even with changed values.
  const [id] = useState(randomUUID)
  const form = useForm({ defaultValues: EMPTY })
  const { control } = form
  const [typedName, typedCost, typedQuantity] = useWatch({ control, name: ['name', 'cost', 'quantity'] })
  // Text that gives no number counts as 0. Saving sends these parsed values, so "25,000" goes out
  // as 25000.
  const cost = parseAmount(typedCost) ?? 0
  // The cost is for this whole quantity: 25,000 for 20 lb is previewed as 1,250 per lb. At a
  // quantity of 0 the preview shows 0 instead of dividing.
  const quantity = parseAmount(typedQuantity) ?? 0
  const [unit, setUnit] = useState<Unit | null>(null)
  const [isPicking, setPicking] = useState(false)
  const units = usePreloadedUnits()
  const create = useCreateIngredient()
  const money = useCurrencyFormatter()

  // Only the name and description come from the submitted values; cost, quantity and unit are
  // those of the current render. A blank description is stored as null.
  const save = ({ name, description }: typeof EMPTY) =>
    create
      .mutateAsync({
        id,
        name: name.trim(),
        description: description.trim() || null,
        cost,
        quantity,
        unit_id: unit?.id ?? null,
      })
      .catch((cause: unknown) => {
        // Thrown on, not swallowed, so that the form stays open and shows this text. The original
        // error is kept as its cause.
        throw new Error('Failed to create recipe. Please try again.', { cause })
      })

  // Gives the first lack in the order of the fields, so one message shows at a time. A cost of "0"
  // is not blank and passes here; the field's rule then refuses it.
  function findLack() {
    if (!typedName.trim()) return 'Recipe name is required'
    if (!typedCost.trim()) return NO_COST
    if (!typedQuantity.trim()) return NO_QUANTITY
    return unit ? null : 'Please select a unit'
  }

  return (
    <FormSheet
      form={form}
      title="Create Ingredient"
      saveLabel={create.isPending ? 'Creating...' : 'Create'}
      cannotSave={findLack()}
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
          isMoney
          fill
          placeholder="0.00"
          rules={above0(NO_COST)}
        />
        <AmountField
          control={control}
          name="quantity"
          label="Quantity"
          required
          fill
          placeholder="0"
          rules={above0(NO_QUANTITY)}
        />
      </Row>
      <PressField
        label="Unit"
        required
        placeholder="Select unit"
        text={unit && `${unit.name} (${unit.abbreviation})`}
        onPress={() => setPicking(true)}
      />
      {unit && typedCost && typedQuantity ? (
        <Notice text={`Cost per ${unit.abbreviation}: ${money(quantity ? cost / quantity : 0)}`} />
      ) : null}
      {isPicking && (
        <UnitSelectionModal
          visible
          units={units.data}
          selectedUnit={unit}
          onSelectUnit={setUnit}
          onClose={() => setPicking(false)}
        />
      )}
    </FormSheet>
  )
}
