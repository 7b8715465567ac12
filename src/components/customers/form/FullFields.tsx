/*
 * Lays out the complete customer form, from contact details and address to company, reference and
 * birthday. The fields read and write the caller's form through `control`, so no values are held
 * here and nothing is saved. Contact, marketing and town fields are the ones the short form uses
 * too, here with their labels.
 */
import { useController } from 'react-hook-form'

import { Field } from '@/components/ui/form/Field'
import { FormField } from '@/components/ui/form/FormField'
import { TextField } from '@/components/ui/form/TextField'
import { Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'

import { RULES } from './customer-form'
import { ContactFields, type FieldsProps, MarketingSwitch, TownFields } from './fields'

/**
 * The country can be seen but not edited, so saving sends the one that the form was opened with.
 */
export function FullFields({ control }: FieldsProps) {
  return (
    <>
      <ContactFields control={control} />
      <MarketingSwitch control={control} />
      <Section title="Address">
        <FormField control={control} name="country" label="Country / Region" editable={false} />
        <FormField
          control={control}
          name="addressLine1"
          label="Address Line 1"
          placeholder="Address line 1"
        />
        <FormField
          control={control}
          name="addressLine2"
          label="Address Line 2 (optional)"
          placeholder="Address line 2 (optional)"
        />
        <TownFields control={control} />
        <FormField control={control} name="postalCode" label="Postal Code" placeholder="Postal code" />
      </Section>
      <Section title="Additional Information">
        <FormField
          control={control}
          name="company"
          label="Company (optional)"
          placeholder="Company (optional)"
        />
        <FormField
          control={control}
          name="referenceId"
          label="Reference ID (optional)"
          placeholder="Reference ID (optional)"
        />
        <Birthday control={control} />
      </Section>
    </>
  )
}

/**
 * Keeps only 0 to 9, so `1a9-` becomes `19`. Input without a digit becomes an empty string, which
 * counts as a part not filled in.
 */
const digitsOf = (typed: string) => typed.replace(/\D/g, '')

function Birthday({ control }: FieldsProps) {
  // The rule for the whole date is the year's. Its message stands under all three boxes.
  const { field, fieldState } = useController({ control, name: 'year', rules: RULES.year })
  // The year is bound by hand and not through `FormField`, which leaves its error to the `Field`
  // around all three boxes. Handing on `ref` lets the form move the focus to the year when the
  // rule fails.
  const { ref, value, onChange } = field
  // `as const` keeps 'number-pad' a literal type. Widened to string, it would no longer match a
  // prop that takes only certain keyboard names.
  const box = { fill: true, keyboardType: 'number-pad' } as const
  return (
    <Field label="Birthday (MM/DD/YYYY)" error={fieldState.error?.message}>
      <Row>
        <FormField {...box} control={control} name="month" placeholder="MM" maxLength={2} filter={digitsOf} />
        <FormField {...box} control={control} name="day" placeholder="DD" maxLength={2} filter={digitsOf} />
        <TextField
          {...box}
          ref={ref}
          placeholder="YYYY"
          maxLength={4}
          value={value}
          onChangeText={(typed) => onChange(digitsOf(typed))}
        />
      </Row>
    </Field>
  )
}
