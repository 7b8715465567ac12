import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { useCreateFloor, useUpdateFloor } from '@/hooks/queries/useFloors'
import { randomUUID } from '@/services/platform/device/random'
import type { Floor } from '@/types/table'

type Values = Record<'name' | 'description', string>

const toRecord = ({ name, description }: Values) => ({
  name: name.trim(),
  description: description.trim() || null,
})

export function FloorFormModal({ floor, onClose }: { floor?: Floor; onClose: () => void }) {
  const form = useForm({ defaultValues: { name: floor?.name ?? '', description: floor?.description ?? '' } })
  const { control } = form
  const typedName = useWatch({ control, name: 'name' })
  const [newId] = useState(randomUUID)
  const create = useCreateFloor()
  const update = useUpdateFloor()

  const save = (values: Values, edit: EditOf<Values>) =>
    floor
      ? update.mutateAsync({ id: floor.id, edit: edit(toRecord) })
      : create.mutateAsync({ ...toRecord(values), id: newId })

  return (
    <FormSheet
      form={form}
      frame="drawer"
      title={floor ? 'Edit floor' : 'New floor'}
      subtitle="A section or area of your venue"
      saveLabel={floor ? 'Save changes' : 'Create floor'}
      cancelLabel="Cancel"
      cannotSave={!typedName.trim() && 'Enter a floor name'}
      onSave={save}
      onClose={onClose}
    >
      <FormField
        control={control}
        name="name"
        label="Floor name"
        placeholder="e.g. Main Hall, Terrace, Bar"
        required
        autoFocus
      />
      <FormField
        control={control}
        name="description"
        label="Description (optional)"
        placeholder="Add a short note about this area"
        multiline
      />
    </FormSheet>
  )
}
