/*
 * Shows the shop's units with a search, and opens sheets to add a unit or edit one. Adding and
 * opening each ask for the matching right at the tap, and an edit asks again when it is saved. A
 * failed load replaces the list with an error and a retry, while the header stays. The sheets are
 * driven by two pieces of local state, whereas the search text lives in the app's store.
 */
import { useState } from 'react'

import { ViewOnlyBadge } from '@/components/categories/ViewOnlyBadge'
import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { LoadFailed } from '@/components/ui/list/QueryView'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { useUpdateUnit } from '@/hooks/queries/useUnitWrites'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'
import type { Unit } from '@/types/catalog'

import { toUnitRow, type UnitRow } from './tab/unit-row'
import { UnitCard } from './tab/UnitCard'
import { UnitDetailModal } from './tab/UnitDetailModal'
import { UnitSelectionModal } from './UnitSelectionModal'

/**
 * Serves twice: as the list's text for a search without a match, and as its empty text while a
 * search is set.
 */
const NO_MATCH = {
  iconName: 'calculator-outline',
  title: 'No Units Found',
  subtitle: 'No units match your search criteria. Try adjusting your search or create a new unit.',
} as const

/**
 * The handler for the action is added at the list, because it needs the component's state.
 */
const NONE_YET = {
  iconName: 'calculator-outline',
  title: 'No Units Yet',
  subtitle:
    "You haven't created any custom units yet. Add standard or custom units to organize your inventory.",
  actionLabel: 'Add First Unit',
} as const

/**
 * Gives the search both texts, so that a unit can be looked up as "Kilogram" or as "kg".
 */
const textsOf = ({ name, abbreviation }: Unit) => [name, abbreviation]

export function UnitsTab({ onBack }: { onBack?: () => void }) {
  const units = usePreloadedUnits()
  const updateUnit = useUpdateUnit()
  const may = usePermissionGuard('inventory')
  // Kept in the store rather than here, so the text does not go away with this component.
  const { searchQuery } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  const [isAdding, setAdding] = useState(false)
  // Holds the row as it was when tapped, not a live link to the list. Its id decides which unit an
  // edit is written to.
  const [opened, setOpened] = useState<UnitRow | null>(null)
  const add = () => may('create') && setAdding(true)
  // This right is checked again in onSave, since another operator may be at the register by the
  // time the sheet is saved.
  const open = (unit: UnitRow) => may('update') && setOpened(unit)

  return (
    <Column fill gap={0}>
      <ScreenHeader
        title="Units"
        onBack={onBack}
        actions={
          <>
            <ViewOnlyBadge />
            <Button compact icon="add" label="Add Unit" onPress={add} />
          </>
        }
      />
      {units.isError ? (
        <LoadFailed
          title="Error loading units"
          error={units.error}
          retryLabel="Retry"
          onRetry={units.refetch}
        />
      ) : (
        <QueryList
          query={units}
          keyOf={({ id }) => id}
          search={{
            placeholder: 'Search units',
            value: searchQuery,
            onChange: setSearchQuery,
            textsOf,
            noMatch: NO_MATCH,
          }}
          empty={searchQuery ? NO_MATCH : { ...NONE_YET, onAction: add }}
          renderRow={(unit) => <UnitCard unit={toUnitRow(unit)} onOpen={open} />}
        />
      )}
      {/* The picker stores a new unit itself, and the list follows. */}
      <UnitSelectionModal
        visible={isAdding}
        units={units.data}
        onSelectUnit={() => undefined}
        onClose={() => setAdding(false)}
      />
      {opened && (
        <UnitDetailModal
          unit={opened}
          onSave={(edit) => may('update') && updateUnit.mutate({ id: opened.id, edit })}
          onClose={() => setOpened(null)}
        />
      )}
    </Column>
  )
}
