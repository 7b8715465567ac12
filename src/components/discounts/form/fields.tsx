/*
 * Holds the fields for a discount's name, value and tax order, bound to the shared form values.
 * The rules live here, while placeholders and the wording for an invalid value come from the form.
 */
import { type Control, useWatch } from 'react-hook-form'

import { AmountField, FormField } from '@/components/ui/form/FormField'
import { SwitchField } from '@/components/ui/form/SwitchRow'
import { isVariable } from '@/services/domain/discount-service/rules'

import { type DiscountFormValues, findAmountProblem } from './discount-form'

interface FieldProps {
  control: Control<DiscountFormValues>
  placeholder: string
}

/**
 * The rule reads the name from the form's values and trims it, so a name of spaces is refused.
 */
export const NameField = (field: FieldProps) => (
  <FormField
    {...field}
    name="name"
    label="Discount Name"
    rules={{ validate: (_, { name }) => Boolean(name.trim()) || 'Discount name is required' }}
  />
)

/** A variable discount takes its value at the sale: one typed here would be dropped. */
export function ValueField({ invalid, ...field }: FieldProps & { invalid: string }) {
  // Watched, so that a change of type redraws the field: 'amount' makes it a money field, and a
  // variable type locks it. The rule reads the type from the values itself, and its null becomes
  // true, meaning valid.
  const type = useWatch({ control: field.control, name: 'type' })
  return (
    <AmountField
      {...field}
      fill
      name="amount"
      label="Value"
      editable={!isVariable(type)}
      isChecked={false}
      isMoney={type === 'amount'}
      rules={{ validate: (_, values) => findAmountProblem(values, invalid) ?? true }}
    />
  )
}

export const AfterTaxField = ({ control }: Pick<FieldProps, 'control'>) => (
  <SwitchField
    control={control}
    name="apply_after_tax"
    title="Apply discount after taxes"
    subtitle="This should only be used for manufacturer discounts and instant rebates."
  />
)
