import type { FieldValues } from 'react-hook-form'

import { findMoneyDoubt, parseAmount } from '@/utils/amount'

import { type Binding, useBinding } from './binding'
import { TextField, type TextFieldProps } from './TextField'

interface FormFieldProps<Values extends FieldValues>
  extends Binding<Values>, Omit<TextFieldProps, 'value' | 'ref'> {
  /** Returns the text that the field accepts: `(typed) => typed.replace(/\D/g, '')`. */
  filter?: (typed: string, previous: string) => string
}

/** A text of a form. It shows the message of the rule that fails. */
export function FormField<Values extends FieldValues>({
  control,
  name,
  rules,
  filter,
  onChangeText,
  onBlur,
  ...input
}: FormFieldProps<Values>) {
  const { ref, value, error, onChange, onBlur: markTouched } = useBinding({ control, name, rules })
  const text: string = value ?? ''
  return (
    <TextField
      {...input}
      ref={ref}
      value={text}
      error={error ?? input.error}
      onChangeText={(typed) => {
        const accepted = filter ? filter(typed, text) : typed
        onChange(accepted)
        onChangeText?.(accepted)
      }}
      onBlur={(event) => {
        markTouched()
        onBlur?.(event)
      }}
    />
  )
}

interface AmountFieldProps<Values extends FieldValues> extends FormFieldProps<Values> {
  /** False where the form has a message of its own for what is no number. */
  isChecked?: boolean
  /** Also refuses "25.000", which may mean 25,000. */
  isMoney?: boolean
}

/** A number as it is typed: the form reads it with `parseAmount`. What is neither blank nor a number is refused. */
export function AmountField<Values extends FieldValues>({
  rules,
  isChecked = true,
  isMoney = false,
  ...field
}: AmountFieldProps<Values>) {
  const own = rules?.validate
  const validate = {
    ...(typeof own === 'function' ? { own } : own),
    isNumber: (text?: string) =>
      !isChecked || !text?.trim() || parseAmount(text) !== null || 'Enter a number',
    isClear: (text?: string) => (isMoney && findMoneyDoubt(text ?? '')) || true,
  }
  return (
    <FormField keyboardType="decimal-pad" autoCorrect={false} {...field} rules={{ ...rules, validate }} />
  )
}
