/*
 * Draws the choice of decimal places as radio buttons bound to the precision value of the
 * surrounding form.
 */
import type { Control, FieldPath } from 'react-hook-form'

import { SelectField } from '@/components/ui/form/SelectField'
import { Section } from '@/components/ui/screen/Section'

import { PRECISIONS } from './precision'

/**
 * The constraint is what makes the cast of the field name hold, since TypeScript cannot derive it
 * for a generic form.
 */
export function PrecisionField<Values extends { precision: number }>({
  control,
}: {
  control: Control<Values>
}) {
  return (
    <Section title="Precision" description="Set the number of decimal places shown in checkout and reports.">
      <SelectField
        control={control}
        name={'precision' as FieldPath<Values>}
        look="radios"
        choices={PRECISIONS}
      />
    </Section>
  )
}
