import {
  Controller,
  type Control,
  type FieldPath,
  type FieldValues,
  type RegisterOptions,
} from 'react-hook-form'
import { AnimatedInput, type AnimatedInputProps } from '@/components/ui/AnimatedInput'

interface FormFieldProps<Values extends FieldValues, Name extends FieldPath<Values>> extends Pick<
  AnimatedInputProps,
  'placeholder' | 'secureTextEntry' | 'keyboardType' | 'rightIcon' | 'containerStyle' | 'inputStyle' | 'ref'
> {
  name: Name
  control: Control<Values>
  rules?: Omit<RegisterOptions<Values, Name>, 'valueAsNumber' | 'valueAsDate' | 'setValueAs' | 'disabled'>
}

/** A text field bound to a field of a form; it shows the message of the rule that fails. */
export function FormField<Values extends FieldValues, Name extends FieldPath<Values>>({
  name,
  control,
  rules,
  ...input
}: FormFieldProps<Values, Name>) {
  return (
    <Controller
      name={name}
      control={control}
      rules={rules}
      render={({ field, fieldState }) => (
        <AnimatedInput
          {...input}
          value={field.value}
          onChangeText={field.onChange}
          onBlur={field.onBlur}
          error={fieldState.error?.message}
        />
      )}
    />
  )
}
