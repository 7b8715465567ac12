import {
  useController,
  type Control,
  type FieldPath,
  type FieldValues,
  type UseControllerProps,
} from 'react-hook-form'

/** What ties a field to a value of a form. */
export interface Binding<Values extends FieldValues> {
  control: Control<Values>
  name: FieldPath<Values>
  rules?: UseControllerProps<Values>['rules']
}

export function useBinding<Values extends FieldValues>({ control, name, rules }: Binding<Values>) {
  const { field, fieldState } = useController({ control, name, rules })
  return { ...field, error: fieldState.error?.message }
}
