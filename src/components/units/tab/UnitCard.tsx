import { SettingRow } from '@/components/ui/screen/SettingRow'
import { unitLabel } from '@/components/units/list/unit-groups'
import { precisionSuffix } from '@/components/units/precision'

import type { UnitRow } from './unit-row'

export function UnitCard({ unit, onOpen }: { unit: UnitRow; onOpen: (unit: UnitRow) => void }) {
  return (
    <SettingRow
      title={unitLabel(unit)}
      value={precisionSuffix(unit.precision)}
      onPress={() => onOpen(unit)}
    />
  )
}
