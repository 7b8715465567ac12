import { useState } from 'react'
import { useController, useForm, useWatch, type Control } from 'react-hook-form'

import { PressField } from '@/components/ui/form/Field'
import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { SelectField } from '@/components/ui/form/SelectField'
import { MultiPickerSheet } from '@/components/ui/list/PickerSheet'
import { useItems } from '@/hooks/queries/useItems'
import { useSaveTax } from '@/hooks/queries/useTaxes'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import type { CatalogItem } from '@/types/catalog'

import { findProblem, type TaxFormValues, toTaxInput } from './tax-form'

const APPLICATIONS = [
  { value: true, label: 'All items and services' },
  { value: false, label: 'Select items' },
]

const METHODS = [
  { value: 'additive', label: 'Additive tax (adds on top)' },
  { value: 'inclusive', label: 'Inclusive tax (included in price)' },
]

export function TaxFormModal({ initial, onClose }: { initial: TaxFormValues; onClose: () => void }) {
  const form = useForm({ defaultValues: initial })
  const { control } = form
  const applyToAll = useWatch({ control, name: 'applyToAll' })
  const [newId] = useState(randomUUID)
  const saveTax = useSaveTax(newId)

  async function save(values: TaxFormValues, edit: EditOf<TaxFormValues>) {
    const problem = findProblem(values)
    if (problem) {
      showAlert(...problem)
      return false
    }
    const { loaded, changed } = edit(toTaxInput)
    // A tax on all items ignores the ticked ones, which stay ticked.
    if (values.applyToAll) {
      loaded.itemIds = initial.itemIds
      changed.itemIds = []
    }
    return saveTax.mutateAsync({ id: initial.id, input: toTaxInput(values), edit: { loaded, changed } })
  }

  return (
    <FormSheet form={form} title={initial.id ? 'Edit tax' : 'Create tax'} onSave={save} onClose={onClose}>
      <FormField control={control} name="name" label="Tax name" required />
      <AmountField control={control} name="rate" label="Percentage (%)" required isChecked={false} />
      <SelectField
        control={control}
        name="applyToAll"
        label="Tax application"
        look="radios"
        choices={APPLICATIONS}
      />
      {!applyToAll && <TaxedItems control={control} />}
      <SelectField
        control={control}
        name="collectionMethod"
        label="Collection method"
        look="radios"
        choices={METHODS}
      />
    </FormSheet>
  )
}

/** An item that was deleted and created again is listed twice. A tax on the old one alone would never be charged. */
const toChoice = ({ id, name, is_active }: CatalogItem) => ({
  value: id,
  label: name,
  detail: is_active ? undefined : 'Deactivated',
})

/** In a picker of their own: a catalog may have thousands. */
function TaxedItems({ control }: { control: Control<TaxFormValues> }) {
  const { field } = useController({ control, name: 'itemIds' })
  const items = useItems({ includeInactive: true })
  const [isPicking, setPicking] = useState(false)
  const count = field.value.length
  return (
    <>
      <PressField label="Items" text={count ? `${count} selected` : null} onPress={() => setPicking(true)} />
      {isPicking && (
        <MultiPickerSheet
          title="Select items"
          query={items}
          choices={items.data?.map(toChoice)}
          empty={{ title: 'No items available.' }}
          values={field.value}
          onPick={field.onChange}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  )
}
