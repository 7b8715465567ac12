/*
 * Draws the sheet that belongs to the current step: the standard units, the custom form, or the
 * dialog that replaces this form after a clash. The host owns the step, while the clash is
 * remembered here. Both sheets report a stored unit through the same callback.
 */
import { useState } from 'react'

import type { Unit } from '@/types/catalog'

import { CreateUnitModal } from './CreateUnitModal'
import { CustomUnitModal } from './CustomUnitModal'
import { DuplicateUnitErrorModal } from './DuplicateUnitErrorModal'

export type CreationStep = 'standard' | 'custom' | null

const TEXTS = {
  picker: {
    customLabel: 'Custom unit',
    namePlaceholder: 'Unit (e.g., Kilogram, Litre)',
    failure: 'Failed to create unit. Please try again.',
  },
  route: {
    customLabel: 'Create custom unit',
    section: 'Details',
    namePlaceholder: 'Unit name (e.g., Kilogram, Litre)',
    failure: 'Failed to create custom unit. Please try again.',
  },
}

interface UnitCreationProps {
  /**
   * Picks the texts, and also whether clashes are looked for: for 'route' the custom form gets an
   * empty list, so the dialog appears only for 'picker'.
   */
  host: keyof typeof TEXTS
  step: CreationStep
  onStep: (step: CreationStep) => void
  existingUnits: readonly Unit[]
  /** Called with the stored row. The host ends the step. */
  onCreated: (unit: Unit) => void
}

/** The sheets that lead to a new unit, one at a time. */
export function UnitCreation({ host, step, onStep, existingUnits, onCreated }: UnitCreationProps) {
  const [duplicate, setDuplicate] = useState<string | null>(null)
  // Forgets the clash too, because this component outlives its sheets: otherwise the next custom
  // step would open with the old dialog instead of the form.
  const close = () => {
    setDuplicate(null)
    onStep(null)
  }
  return (
    <>
      {step === 'standard' && (
        <CreateUnitModal
          existingUnits={existingUnits}
          customLabel={TEXTS[host].customLabel}
          onSelectUnit={onCreated}
          onCreateCustomUnit={() => onStep('custom')}
          onClose={close}
        />
      )}
      {step === 'custom' &&
        (duplicate ? (
          <DuplicateUnitErrorModal duplicateUnitName={duplicate} onClose={close} />
        ) : (
          <CustomUnitModal
            existingUnits={host === 'picker' ? existingUnits : []}
            texts={TEXTS[host]}
            onSave={onCreated}
            onDuplicateError={setDuplicate}
            onClose={close}
          />
        ))}
    </>
  )
}
