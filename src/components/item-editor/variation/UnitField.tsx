/*
 * Ties the unit picker to the `unitId` field of the variation's form, and finds the texts that
 * belong to a unit's id. The field holds only the id, so the text on show is passed in from
 * outside.
 */
import { useState } from 'react'
import { type Control, useController } from 'react-hook-form'

import { PressField } from '@/components/ui/form/Field'
import { UnitSelectionModal } from '@/components/units/UnitSelectionModal'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { useUnits } from '@/hooks/queries/useUnits'
import { useAuthStore } from '@/store/useAuthStore'

import type { VariationFormValues } from './variation-form'

export interface UnitTexts {
  name?: string
  abbreviation?: string
}

/** A unit that is not among the preloaded ones, such as one just made elsewhere, is looked for among all. */
export function useUnitTexts(unitId: string | null, fallback: UnitTexts): UnitTexts {
  const userId = useAuthStore((state) => state.user?.id)
  // Searched first because it needs no further request. A null id matches no unit and leads to the
  // fallback.
  const preloaded = usePreloadedUnits().data.find(({ id }) => id === unitId)
  const all = useUnits({ userId, includeInactive: true, enabled: Boolean(unitId) && !preloaded })
  return preloaded ?? all.data?.find(({ id }) => id === unitId) ?? fallback
}

interface UnitFieldProps {
  control: Control<VariationFormValues>
  text: string
  fill: boolean
}

export function UnitField({ control, text, fill }: UnitFieldProps) {
  // Choosing a unit writes to the form through this field, which also makes the form count as
  // changed. No callback to the parent is needed.
  const { field } = useController({ control, name: 'unitId' })
  const units = usePreloadedUnits().data
  const [isPicking, setPicking] = useState(false)
  // The picker is mounted only while it is open, so it starts afresh each time. An empty field
  // means that no unit is marked in it.
  return (
    <>
      <PressField label="Unit" text={text} action="Change" fill={fill} onPress={() => setPicking(true)} />
      {isPicking && (
        <UnitSelectionModal
          visible
          units={units}
          selectedUnit={field.value ? { id: field.value } : null}
          onSelectUnit={({ id }) => field.onChange(id)}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  )
}
