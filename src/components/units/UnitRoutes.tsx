import { useState } from 'react'

import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { handleBack } from '@/services/domain/app-functions'

import { AddUnitModal } from './AddUnitModal'
import { type CreationStep, UnitCreation } from './creation/UnitCreation'
import { useLeaveWithUnit } from './routes/useLeaveWithUnit'
import { UnitsTab } from './UnitsTab'

/** A sheet opened by its address has no caller: the unit joins the shop's list, and is announced to the form beneath. */
function UnitSheetRoute({ start }: { start: CreationStep }) {
  const { data: units, isPending } = usePreloadedUnits()
  const choose = useLeaveWithUnit()
  const [step, setStep] = useState(start)
  if (isPending) {
    return (
      <Screen title="Units" onBack={handleBack}>
        <Waiting text="Loading units..." />
      </Screen>
    )
  }
  return (
    <Screen>
      {!start && (
        <AddUnitModal
          units={units}
          onSelect={choose}
          onCreateCustom={() => setStep('custom')}
          onClose={handleBack}
        />
      )}
      <UnitCreation
        host="route"
        step={step}
        onStep={(next) => (start && !next ? handleBack() : setStep(next))}
        existingUnits={units}
        onCreated={choose}
      />
    </Screen>
  )
}

export const AddUnitScreen = () => <UnitSheetRoute start={null} />

export const CreateUnitScreen = () => <UnitSheetRoute start="standard" />

export const CustomUnitScreen = () => <UnitSheetRoute start="custom" />

/** Its address names no unit, so it starts with the list. */
export const UnitDetailScreen = () => (
  <Screen>
    <UnitsTab onBack={handleBack} />
  </Screen>
)
