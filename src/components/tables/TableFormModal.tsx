import { useState } from 'react'
import { type Control, useController, useForm, useWatch } from 'react-hook-form'

import { Chips } from '@/components/ui/Chips'
import { Field } from '@/components/ui/form/Field'
import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { SelectField } from '@/components/ui/form/SelectField'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { Stepper } from '@/components/ui/form/Stepper'
import { Label } from '@/components/ui/Label'
import { MANUAL_STATUS_OPTIONS, TABLE_SHAPE_OPTIONS, TABLE_STATUS_META } from '@/constants/tables'
import { useFloors } from '@/hooks/queries/useFloors'
import { useCreateTable, useUpdateTable } from '@/hooks/queries/useTables'
import { randomUUID } from '@/services/platform/device/random'
import type { Table, TableInput } from '@/types/table'
import type { Edit } from '@/utils/changes'

import { seatsWord } from './table-rules'

const MOST_SEATS = 50
const STATUSES = MANUAL_STATUS_OPTIONS.map((value) => ({ value, label: TABLE_STATUS_META[value].label }))

type Values = Required<Omit<TableInput, 'id' | 'sort_order'>>

const toRecord = (values: Values) => ({ ...values, name: values.name.trim() })

interface TableFormModalProps {
  table?: Table
  /** For a table that has no floor. */
  defaultFloorId?: string
  onClose: () => void
}

export function TableFormModal({ table, defaultFloorId, onClose }: TableFormModalProps) {
  const form = useForm<Values>({
    defaultValues: {
      name: table?.name ?? '',
      floor_id: table?.floor_id ?? defaultFloorId ?? null,
      seats: table?.seats ?? 4,
      shape: table?.shape || 'square',
      status: MANUAL_STATUS_OPTIONS.find((status) => status === table?.status) ?? 'available',
    },
  })
  const { control } = form
  const typedName = useWatch({ control, name: 'name' })
  const [newId] = useState(randomUUID)
  const create = useCreateTable()
  const update = useUpdateTable()

  function save(values: Values, editOf: EditOf<Values>) {
    if (!table) return create.mutateAsync({ ...toRecord(values), id: newId })
    const edit: Edit<Table> = editOf(toRecord)
    // Only an open ticket makes a table "occupied". If that was stored, the save corrects it.
    if (table.status === 'occupied') {
      edit.loaded.status = table.status
      edit.changed.status = values.status
    }
    return update.mutateAsync({ id: table.id, edit })
  }

  return (
    <FormSheet
      form={form}
      frame="drawer"
      title={table ? 'Edit table' : 'New table'}
      subtitle={table ? undefined : 'Add a table to a floor'}
      saveLabel={table ? 'Save changes' : 'Create table'}
      cancelLabel="Cancel"
      cannotSave={!typedName.trim() && 'Enter a table name'}
      onSave={save}
      onClose={onClose}
    >
      <FormField
        control={control}
        name="name"
        label="Table name / number"
        placeholder="e.g. T1, Table 12, Booth A"
        required
        autoFocus
      />
      <FloorField control={control} />
      <SeatsField control={control} />
      <SelectField
        control={control}
        name="shape"
        label="Shape"
        look="segments"
        choices={TABLE_SHAPE_OPTIONS}
      />
      <SelectField control={control} name="status" label="Status" look="segments" choices={STATUSES} />
    </FormSheet>
  )
}

function FloorField({ control }: { control: Control<Values> }) {
  const { field } = useController({ control, name: 'floor_id' })
  const { data: floors = [] } = useFloors()
  const choices = [
    { value: null, label: 'Unassigned' },
    ...floors.map(({ id, name }) => ({ value: id, label: name })),
  ]
  return (
    <Field label="Floor">
      <Chips choices={choices} value={field.value} onChange={field.onChange} />
    </Field>
  )
}

function SeatsField({ control }: { control: Control<Values> }) {
  const { field } = useController({ control, name: 'seats' })
  const seats = field.value
  const step = (by: number) =>
    field.onChange(by < 0 ? Math.max(1, seats - 1) : Math.min(MOST_SEATS, seats + 1))
  return (
    <Field label="Seats">
      <Stepper name="seats" onStep={step}>
        <Label kind="title" center figure>
          {seats}
        </Label>
        <Label kind="caption" tone="muted" center>
          {seatsWord(seats)}
        </Label>
      </Stepper>
    </Field>
  )
}
