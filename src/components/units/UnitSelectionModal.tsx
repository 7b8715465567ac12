/*
 * Offers the given units as radio rows in a sheet, and can lead through the creation of a new one
 * on top of it. Tapping a row and storing a new unit both run through the same function, which
 * reports the unit and then closes. The creation step is kept here, while the caller decides
 * whether the picker is visible.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import type { Unit } from '@/types/catalog'

import { type CreationStep, UnitCreation } from './creation/UnitCreation'
import { unitLabel } from './list/unit-groups'

interface UnitSelectionModalProps {
  /**
   * False hides a creation sheet as well, because the step is then passed on as null, though the
   * state itself is kept.
   */
  visible: boolean
  units: readonly Unit[]
  /**
   * Only the id is compared, so a caller need not hold the whole unit. With null or nothing, no
   * row is checked.
   */
  selectedUnit?: Pick<Unit, 'id'> | null
  /** The unit is always a stored one, so its id can be saved. `onClose` follows. */
  onSelectUnit: (unit: Unit) => void
  onClose: () => void
}

export function UnitSelectionModal({
  visible,
  units,
  selectedUnit,
  onSelectUnit,
  onClose,
}: UnitSelectionModalProps) {
  const may = usePermissionGuard('inventory')
  // The picker stays visible beneath a creation sheet, so cancelling that sheet leads back to the
  // list.
  const [step, setStep] = useState<CreationStep>(null)

  // Ends the creation step first: this component can stay mounted while hidden, and a step left at
  // 'custom' would bring its sheet back at the next opening. The caller hears of the unit before
  // it is asked to close.
  function choose(unit: Unit) {
    setStep(null)
    onSelectUnit(unit)
    onClose()
  }

  return (
    <>
      <CenteredModalSheet visible={visible} size="compact" title="Unit type" onClose={onClose}>
        <QueryList
          rows={units}
          keyOf={({ id }) => id}
          header={
            <Column padding="lg">
              <Label tone="muted">
                {
                  'Choose between selling whole or decimal quantities for this item. To edit units and precision, go to Items > Units.'
                }
              </Label>
              <Button
                compact
                variant="secondary"
                icon="add"
                label="Create unit"
                onPress={() => may('create') && setStep('standard')}
              />
            </Column>
          }
          empty={{ iconName: 'calculator-outline', title: 'No Units Yet' }}
          renderRow={(unit) => (
            <CheckRow
              role="radio"
              title={unitLabel(unit)}
              isChecked={unit.id === selectedUnit?.id}
              onPress={() => choose(unit)}
            />
          )}
        />
      </CenteredModalSheet>
      <UnitCreation
        host="picker"
        step={visible ? step : null}
        onStep={setStep}
        existingUnits={units}
        onCreated={choose}
      />
    </>
  )
}
