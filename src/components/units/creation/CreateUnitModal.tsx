/*
 * Lists the standard units the shop lacks by name and stores the one that is tapped. The stored
 * row, not the standard entry, goes to the caller, who decides what follows. While storing, a
 * waiting text takes the place of the list, and a ref keeps a second tap from storing twice. A
 * button leads on to a custom unit instead.
 */
import { useRef, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Waiting } from '@/components/ui/list/QueryView'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { GroupedUnitList } from '@/components/units/list/GroupedUnitList'
import { groupStandardUnits, searchUnits, unitLabel } from '@/components/units/list/unit-groups'
import { useIsShown } from '@/hooks/useIsShown'
import type { SystemUnit } from '@/services/domain/pos-service/system-units'
import type { Unit } from '@/types/catalog'
import { reasonOf } from '@/utils/errors'

import { listMissingStandardUnits } from './new-unit'
import { useStoreUnit } from './useStoreUnit'

interface CreateUnitModalProps {
  existingUnits: readonly Unit[]
  customLabel: string
  /** Called with the stored row. */
  onSelectUnit: (unit: Unit) => void
  onCreateCustomUnit: () => void
  onClose: () => void
}

/** The standard units that the shop does not have yet. Mounted only while it is open. */
export function CreateUnitModal({
  existingUnits,
  customLabel,
  onSelectUnit,
  onCreateCustomUnit,
  onClose,
}: CreateUnitModalProps) {
  // Held by the sheet and not by the list, so the search is still there when the list returns
  // after a failed attempt.
  const [text, setText] = useState('')
  const { store, isStoring } = useStoreUnit((error) => `Failed to create unit: ${reasonOf(error)}`)
  // A ref, because the second tap of a double tap comes before the next drawing.
  const isTaking = useRef(false)
  const isShown = useIsShown()

  // Takes one unit at a time. The ref is set before the wait begins, and released afterwards so
  // that another try is possible when storing gave no unit.
  async function take(standard: SystemUnit) {
    if (isTaking.current) return
    isTaking.current = true
    const unit = await store(standard)
    isTaking.current = false
    // Asked after the wait, because the sheet may have been closed meanwhile: the unit is then
    // stored, but no longer chosen on the operator's behalf.
    if (unit && isShown()) onSelectUnit(unit)
  }

  return (
    <CenteredModalSheet visible size="compact" title="Create unit" showBackButton onClose={onClose}>
      {isStoring ? (
        <Waiting text="Saving..." />
      ) : (
        <GroupedUnitList
          groups={groupStandardUnits(searchUnits(listMissingStandardUnits(existingUnits), text))}
          search={{ value: text, onChange: setText }}
          action={
            <Button compact variant="secondary" icon="add" label={customLabel} onPress={onCreateCustomUnit} />
          }
          empty={{ iconName: 'cube-outline', title: 'No units found' }}
          renderUnit={(unit) => <SettingRow title={unitLabel(unit)} onPress={() => take(unit)} />}
        />
      )}
    </CenteredModalSheet>
  )
}
