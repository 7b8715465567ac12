/*
 * Lets the operator pick one unit from the shop's list, or create one when it is not there. The
 * route's parameters tell which row is marked and how the choice is handed back. A tapped row and
 * a freshly stored unit both end in the same callback, so the two ways of choosing leave the
 * screen alike.
 */
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { handleBack } from '@/services/domain/app-functions'

import { type CreationStep, UnitCreation } from './creation/UnitCreation'
import { GroupedUnitList } from './list/GroupedUnitList'
import { groupOwnUnits, searchUnits, unitLabel } from './list/unit-groups'
import { useLeaveWithUnit } from './routes/useLeaveWithUnit'

export function SelectUnit() {
  // Both may be absent: without a current id no row is marked, and without a source screen the
  // hook below gets false.
  const { currentUnitId, fromScreen } = useLocalSearchParams<{
    currentUnitId?: string
    fromScreen?: string
  }>()
  const units = usePreloadedUnits()
  const may = usePermissionGuard('inventory')
  const choose = useLeaveWithUnit(fromScreen === 'edit-variation')
  const [text, setText] = useState('')
  // Null shows no creation sheet. The sheets themselves move this on to 'custom' or back to null
  // through setStep.
  const [step, setStep] = useState<CreationStep>(null)
  // A refusal returns false after the guard has told the operator why, so the step stays null.
  // Both buttons that call this sit in the list, which is drawn only once the units are no longer
  // pending.
  const create = () => may('create') && setStep('standard')

  return (
    <Screen title="Select unit" onBack={handleBack}>
      {units.isPending ? (
        <Waiting text="Loading units..." />
      ) : (
        <GroupedUnitList
          query={units}
          groups={groupOwnUnits(searchUnits(units.data, text))}
          search={{ value: text, onChange: setText }}
          action={<Button compact variant="secondary" icon="add" label="Create unit" onPress={create} />}
          empty={{
            iconName: 'cube-outline',
            title: 'No units found',
            actionLabel: 'Create new unit',
            onAction: create,
          }}
          renderUnit={(unit) => (
            <CheckRow
              role="radio"
              title={unitLabel(unit)}
              subtitle={unit.category || 'Custom'}
              isChecked={unit.id === currentUnitId}
              isSelected={unit.id === currentUnitId}
              onPress={() => choose(unit)}
            />
          )}
        />
      )}
      <UnitCreation host="route" step={step} onStep={setStep} existingUnits={units.data} onCreated={choose} />
    </Screen>
  )
}
