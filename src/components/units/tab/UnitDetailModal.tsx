import { useForm } from 'react-hook-form'

import { FormSheet } from '@/components/ui/form/FormSheet'
import { PrecisionField } from '@/components/units/PrecisionField'
import type { Edit } from '@/utils/changes'

import type { UnitRow } from './unit-row'

interface UnitDetailModalProps {
  unit: UnitRow
  /** `onClose` follows at once. */
  onSave: (edit: Edit<{ precision: number }>) => void
  onClose: () => void
}

/** Mounted only while it is open. */
export function UnitDetailModal({ unit, onSave, onClose }: UnitDetailModalProps) {
  const form = useForm({ defaultValues: { precision: unit.precision } })
  return (
    <FormSheet
      form={form}
      title={`Create ${unit.name || 'Unit'} (${unit.abbreviation})`}
      hasChanges={false}
      onSave={(_, edit) => onSave(edit(({ precision }) => ({ precision })))}
      onClose={onClose}
    >
      <PrecisionField control={form.control} />
    </FormSheet>
  )
}
