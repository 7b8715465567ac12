/*
 * Collects a name, an abbreviation and a precision, and stores them as a custom unit. Saving trims
 * the texts, looks for a clash among the given units and only then stores. A clash goes to the
 * caller as the taken text, and a stored row goes to it as a unit.
 */
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Section } from '@/components/ui/screen/Section'
import { DEFAULT_PRECISION } from '@/components/units/precision'
import { PrecisionField } from '@/components/units/PrecisionField'
import type { Unit } from '@/types/catalog'

import { findDuplicate } from './new-unit'
import { useStoreUnit } from './useStoreUnit'

const BLANK = { name: '', abbreviation: '', precision: DEFAULT_PRECISION }

interface CustomUnitModalProps {
  existingUnits: readonly Unit[]
  /**
   * Without a section text, the section gets no title.
   */
  texts: { section?: string; namePlaceholder: string; failure: string }
  /** Called with the stored row. The host closes the form. */
  onSave: (unit: Unit) => void
  onDuplicateError: (taken: string) => void
  onClose: () => void
}

/** Mounted only while it is open. */
export function CustomUnitModal({
  existingUnits,
  texts,
  onSave,
  onDuplicateError,
  onClose,
}: CustomUnitModalProps) {
  const form = useForm({ defaultValues: BLANK })
  const { control } = form
  // Text of spaces alone trims to an empty string and counts as missing, so it cannot be saved.
  const isComplete = useWatch({ control, name: ['name', 'abbreviation'] }).every((text) => text.trim())
  const { store, isStoring } = useStoreUnit(() => texts.failure)

  async function save({ name, abbreviation, precision }: typeof BLANK) {
    const names = { name: name.trim(), abbreviation: abbreviation.trim() }
    // Case does not matter: "Keg" with "KG" clashes with a stored "kg", and the stored spelling
    // "kg" is what gets reported. A clash of names is reported before one of abbreviations.
    const taken = findDuplicate(existingUnits, names)
    if (taken) {
      onDuplicateError(taken)
      return false
    }
    const unit = await store({ ...names, category: 'Custom', precision })
    if (unit) onSave(unit)
    // False tells the form that nothing was saved. The row itself is passed on above, which is why
    // onSaved has nothing left to do.
    return unit !== null
  }

  return (
    <FormSheet
      form={form}
      title="Create custom unit"
      saveLabel={isStoring ? 'Saving...' : 'Save'}
      cannotSave={!isComplete && 'Enter a name and an abbreviation.'}
      hasChanges={false}
      onSave={save}
      onSaved={() => undefined}
      onClose={onClose}
    >
      <Section title={texts.section}>
        <FormField control={control} name="name" placeholder={texts.namePlaceholder} />
        <FormField
          control={control}
          name="abbreviation"
          placeholder="Abbreviation (e.g., kg, L)"
          maxLength={10}
          autoCapitalize="none"
          autoCorrect={false}
        />
      </Section>
      <PrecisionField control={control} />
    </FormSheet>
  )
}
