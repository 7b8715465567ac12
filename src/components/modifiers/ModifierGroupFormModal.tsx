import { useState } from 'react'
import {
  useController,
  useFieldArray,
  useForm,
  useWatch,
  type Control,
  type UseFormReturn,
} from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/form/Field'
import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { SelectField } from '@/components/ui/form/SelectField'
import { Stepper } from '@/components/ui/form/Stepper'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useCreateModifierGroup, useUpdateModifierGroup } from '@/hooks/queries/useModifierWrites'
import { randomUUID } from '@/services/platform/device/random'
import type { ModifierGroup } from '@/types/modifier'

import {
  findLack,
  type GroupForm,
  keepPrice,
  MOST_SELECTIONS,
  newOption,
  stepPrice,
  toGroupForm,
  toGroupRecord,
} from './group-form'

const TYPES = [
  { value: 'addon', label: 'Add-on' },
  { value: 'modifier', label: 'Modifier' },
]
const TYPE_HINTS = {
  addon: 'Paid enhancement (e.g. extra bacon). Option price added to bill.',
  modifier: 'Kitchen instruction (e.g. oat milk). Leave price blank unless premium.',
}
const REQUIREMENTS = [
  { value: false, label: 'Optional' },
  { value: true, label: 'Required' },
]
const MODES = [
  { value: 'single', label: 'Pick one' },
  { value: 'multiple', label: 'Pick many' },
]

/** Without a group, it makes a new one. */
export function ModifierGroupFormModal({
  group,
  onClose,
}: {
  group?: ModifierGroup | null
  onClose: () => void
}) {
  const form = useForm({ defaultValues: toGroupForm(group) })
  const { control } = form
  const [name, type, mode, options] = useWatch({ control, name: ['name', 'type', 'mode', 'options'] })
  const [newId] = useState(randomUUID)
  const create = useCreateModifierGroup()
  const update = useUpdateModifierGroup()

  const save = (values: GroupForm, edit: EditOf<GroupForm>) =>
    group
      ? update.mutateAsync({ id: group.id, edit: edit(toGroupRecord) })
      : create.mutateAsync({ ...toGroupRecord(values), id: newId })

  return (
    <FormSheet
      form={form}
      frame="drawer"
      title={group ? 'Edit modifier group' : 'New modifier group'}
      subtitle={group ? undefined : 'Configure group settings & option choices'}
      saveLabel={group ? 'Save changes' : 'Create group'}
      cancelLabel="Cancel"
      cannotSave={findLack({ name, options })}
      onSave={save}
      onClose={onClose}
    >
      <FormField
        control={control}
        name="name"
        label="Group name"
        placeholder="e.g. Extras, Milk options"
        autoFocus
      />
      <SelectField
        control={control}
        name="type"
        label="Type"
        look="segments"
        choices={TYPES}
        hint={TYPE_HINTS[type]}
      />
      <SelectField
        control={control}
        name="isRequired"
        label="Requirement"
        look="segments"
        choices={REQUIREMENTS}
      />
      <SelectField control={control} name="mode" label="Selection Mode" look="segments" choices={MODES} />
      {mode === 'multiple' && <Maximum control={control} />}
      <Options form={form} pricePlaceholder={type === 'addon' ? '0.00' : 'Free'} />
    </FormSheet>
  )
}

function Maximum({ control }: { control: Control<GroupForm> }) {
  const { value, onChange } = useController({ control, name: 'maximum' }).field
  return (
    <Field label="Max selections">
      <Stepper
        name="max selections"
        onStep={(by) => onChange(Math.min(Math.max(value + by, 0), MOST_SELECTIONS))}
      >
        <Label kind="heading" center>
          {value || '∞'}
        </Label>
        <Label kind="caption" tone="muted" center>
          {value ? 'max' : 'unlimited'}
        </Label>
      </Stepper>
    </Field>
  )
}

function Options({ form, pricePlaceholder }: { form: UseFormReturn<GroupForm>; pricePlaceholder: string }) {
  const { control, getValues, setValue } = form
  const { fields, append, remove } = useFieldArray({ control, name: 'options' })
  return (
    <Section title="Options List">
      {fields.map(({ id }, index) => {
        const price = `options.${index}.price` as const
        return (
          <Card key={id} padding="sm" gap="sm">
            <FormField control={control} name={`options.${index}.name`} placeholder="Option name" />
            <Row gap="sm">
              <Column fill>
                <Stepper
                  name="price"
                  onStep={(by) => setValue(price, stepPrice(getValues(price), by), { shouldDirty: true })}
                >
                  <AmountField
                    control={control}
                    name={price}
                    accessibilityLabel="Option price"
                    placeholder={pricePlaceholder}
                    isMoney
                    filter={keepPrice}
                  />
                </Stepper>
              </Column>
              <IconButton
                bare
                icon="trash-outline"
                tone="danger"
                label="Remove option"
                disabled={fields.length === 1}
                onPress={() => remove(index)}
              />
            </Row>
          </Card>
        )
      })}
      <Button variant="text" icon="add" label="Add Option" onPress={() => append(newOption())} />
    </Section>
  )
}
