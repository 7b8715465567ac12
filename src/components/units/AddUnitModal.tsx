/*
 * Shows a searchable sheet of the units it is given, grouped alphabetically, with a button that
 * leads to a custom unit. The typed text narrows the units before they are grouped, and a tapped
 * row goes to the caller as a whole unit. Nothing is stored here: choosing, creating and closing
 * are all left to the caller's callbacks.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { Unit } from '@/types/catalog'

import { GroupedUnitList } from './list/GroupedUnitList'
import { groupAlphabetically, searchUnits, unitLabel } from './list/unit-groups'

interface AddUnitModalProps {
  units: readonly Unit[]
  onSelect: (unit: Unit) => void
  onCreateCustom: () => void
  onClose: () => void
}

/** Mounted only while it is open. It does not close by itself. */
export function AddUnitModal({ units, onSelect, onCreateCustom, onClose }: AddUnitModalProps) {
  // Lives as long as the sheet is mounted, so each new opening starts with an empty search.
  const [text, setText] = useState('')
  return (
    <CenteredModalSheet visible size="compact" title="Add unit" showBackButton onClose={onClose}>
      <GroupedUnitList
        groups={groupAlphabetically(searchUnits(units, text))}
        search={{ placeholder: 'Search units', value: text, onChange: setText }}
        action={
          <Button
            compact
            variant="secondary"
            icon="add"
            label="Create custom unit"
            onPress={onCreateCustom}
          />
        }
        empty={{
          iconName: 'cube-outline',
          title: 'No units found. Try a different search or create a custom unit.',
        }}
        renderUnit={(unit) => <SettingRow title={unitLabel(unit)} onPress={() => onSelect(unit)} />}
      />
    </CenteredModalSheet>
  )
}
