import { useState, type ComponentProps } from 'react'
import type { FieldValues } from 'react-hook-form'

import { PickerSheet } from '@/components/ui/list/PickerSheet'
import { Section } from '@/components/ui/screen/Section'

import { type Binding, useBinding } from './binding'
import { CheckRow } from './CheckRow'
import type { Choice } from './choice'
import { Field, type FieldProps, PressField } from './Field'
import { Segments } from './Segments'

interface SelectFieldProps<Values extends FieldValues, Value> extends Binding<Values>, FieldProps {
  choices: readonly Choice<Value>[] | undefined
  /** A field that opens a picker, all choices side by side, or all one below the other. */
  look?: 'picker' | 'segments' | 'radios'
  placeholder?: string
  disabled?: boolean
  picker?: Partial<
    Pick<ComponentProps<typeof PickerSheet>, 'title' | 'query' | 'empty' | 'searchPlaceholder' | 'header'>
  >
  onChange?: (value: Value) => void
}

/** One of some values, in a form. A value that is not among the choices stays until another is picked. */
export function SelectField<Values extends FieldValues, Value>({
  control,
  name,
  rules,
  choices,
  look = 'picker',
  placeholder,
  disabled,
  picker,
  onChange,
  ...field
}: SelectFieldProps<Values, Value>) {
  const binding = useBinding({ control, name, rules })
  const [isOpen, setOpen] = useState(false)
  const value = binding.value as Value
  const frame = { ...field, error: binding.error ?? field.error }
  const choose = (chosen: Value) => {
    binding.onChange(chosen)
    onChange?.(chosen)
  }

  if (look === 'segments') {
    return (
      <Field {...frame}>
        <Segments choices={choices ?? []} value={value} onChange={choose} />
      </Field>
    )
  }
  if (look === 'radios') {
    return (
      <Field {...frame}>
        <Section rows>
          {choices?.map((choice) => (
            <CheckRow
              key={String(choice.value)}
              role="radio"
              title={choice.label}
              subtitle={choice.detail}
              leading={choice.leading}
              disabled={disabled}
              isChecked={choice.value === value}
              onPress={() => choose(choice.value)}
            />
          ))}
        </Section>
      </Field>
    )
  }
  const text = choices?.find((choice) => choice.value === value)?.label
  return (
    <>
      <PressField
        {...frame}
        text={text}
        placeholder={placeholder}
        disabled={disabled}
        onPress={() => setOpen(true)}
      />
      {isOpen && (
        <PickerSheet
          title={field.label ?? 'Select'}
          {...picker}
          choices={choices}
          value={value}
          onPick={choose}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
