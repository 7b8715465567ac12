/*
 * Shows a variation's unit in a field and opens the picker when it is pressed. The parent keeps
 * the id and supplies the text, for which `useUnitTexts` turns an id into a name and an
 * abbreviation.
 */
import { useState } from 'react'

import { PressField } from '@/components/ui/form/Field'
import { UnitSelectionModal } from '@/components/units/UnitSelectionModal'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { useUnits } from '@/hooks/queries/useUnits'
import { useAuthStore } from '@/store/useAuthStore'
import type { Unit } from '@/types/catalog'

export interface UnitTexts {
  name?: string
  abbreviation?: string
}

/** A unit that is not among the preloaded ones, such as one just made elsewhere, is looked for among all. */
export function useUnitTexts(unitId: string | null, fallback: UnitTexts): UnitTexts {
  const userId = useAuthStore((state) => state.user?.id)
  const preloaded = usePreloadedUnits().data.find(({ id }) => id === unitId)
  // Enabled only if there is an id and the preloaded units lack it. Inactive units are included,
  // so one that is still in use keeps its name.
  const all = useUnits({ userId, includeInactive: true, enabled: Boolean(unitId) && !preloaded })
  // The fallback shows while the second query loads, and for good if the id is found nowhere.
  return preloaded ?? all.data?.find(({ id }) => id === unitId) ?? fallback
}

interface UnitBoxProps {
  units: Unit[]
  unitId: string | null
  name?: string
  placeholder?: string
  fill?: boolean
  /**
   * Passes on the id alone; the new text has to come back through `name`.
   */
  onChange: (unitId: string) => void
}

export function UnitBox({ units, unitId, name, placeholder, fill, onChange }: UnitBoxProps) {
  const [isPicking, setPicking] = useState(false)
  return (
    <>
      <PressField
        label="Unit"
        text={name}
        placeholder={placeholder}
        action="Change"
        fill={fill}
        onPress={() => setPicking(true)}
      />
      {isPicking && (
        <UnitSelectionModal
          visible
          units={units}
          selectedUnit={unitId ? { id: unitId } : null}
          onSelectUnit={({ id }) => onChange(id)}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  )
}
