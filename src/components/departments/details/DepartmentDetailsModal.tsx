/*
 * Shows one department under a header, as a searchable list of its items, team members and
 * categories, and hosts the dialogs opened from it. The loaded details and the search text go
 * through listLines to become flat lines, which DetailsLine draws; its callbacks set the state
 * that opens a dialog. The search text lives in the app store and would outlast this component, so
 * the header's back button, the back action and a finished deletion all go through leave, which
 * clears it.
 */
import { useEffect, useMemo, useRef, useState } from 'react'

import { ViewOnlyBadge } from '@/components/categories/ViewOnlyBadge'
import { EditItemModal } from '@/components/item-editor/EditItemModal'
import { useEditedItem } from '@/components/item-editor/useEditedItem'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { PREFETCHED_DETAILS_MS } from '@/hooks/queries/catalog-list'
import { refreshDepartments, useDepartmentDetails } from '@/hooks/queries/useDepartments'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { useBackAction } from '@/hooks/useBackAction'
import { useIsInFront } from '@/hooks/useIsInFront'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'
import type { Department } from '@/types/catalog'

import {
  AssignCategoriesToDepartmentModal,
  AssignItemsToDepartmentModal,
  AssignTeamMembersToDepartmentModal,
} from '../AssignToDepartment'
import { DepartmentActions } from './DepartmentActions'
import { DetailsLine } from './DetailsLine'
import { listLines, type SectionName } from './lines'

interface DepartmentDetailsModalProps {
  /** The list's row, shown until the details have loaded. */
  department: Department
  onClose: () => void
}

/** Takes the place of the tab's list. */
export function DepartmentDetailsModal({ department: listed, onClose }: DepartmentDetailsModalProps) {
  const query = useDepartmentDetails(listed.id, true, { staleTime: PREFETCHED_DETAILS_MS })
  const details = query.data
  // Once loaded, the details win over the listed row, so the title and the dialogs use the newer
  // name.
  const department = details?.department ?? listed
  const { searchQuery } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  // An item may be sold in a unit that is no longer active.
  const units = usePreloadedUnits({ includeInactive: true }).data
  const may = usePermissionGuard('inventory')
  // One state serves the three assign dialogs, so no two of them can be open together.
  const [assigned, setAssigned] = useState<SectionName | null>(null)
  const edited = useEditedItem()
  // Undefined until the details arrive. After that it is never empty, even for a search without
  // matches, because listLines gives each section a heading and at least one line below it.
  const lines = useMemo(() => details && listLines(details, searchQuery), [details, searchQuery])

  function leave() {
    setSearchQuery('')
    onClose()
  }
  const isInFront = useIsInFront()
  useBackAction(leave, isInFront)

  // A screen above may have changed a member.
  const wasCovered = useRef(false)
  // The first time in front the ref is false and nothing is refreshed. When another screen covers
  // this one, the cleanup sets the ref, so the next return refreshes the departments, and so does
  // each one after it. Without the ref, opening the details would set off a needless refresh.
  useEffect(() => {
    if (!isInFront) return
    if (wasCovered.current) refreshDepartments()
    return () => void (wasCovered.current = true)
  }, [isInFront])

  // Shared by the three assign dialogs, which stay mounted and differ only in the section that
  // makes them visible. Closing one resets that section to null.
  const assignment = {
    departmentId: department.id,
    departmentName: department.name,
    onClose: () => setAssigned(null),
  }
  // The guard is asked before a section is set, so without the right to update no assign dialog
  // opens from a line.
  return (
    <Column fill gap={0}>
      <ScreenHeader
        title={department.name}
        onBack={leave}
        actions={
          <>
            <ViewOnlyBadge />
            <DepartmentActions department={department} details={details} onDeleted={leave} />
          </>
        }
      />
      <QueryList
        query={query}
        rows={lines}
        keyOf={({ id }) => id}
        getItemType={({ type }) => type}
        search={{
          placeholder: 'Search items and team members',
          value: searchQuery,
          onChange: setSearchQuery,
        }}
        waitingText="Loading department details..."
        failedTitle="Error loading details"
        retryLabel="Retry"
        empty={{ title: 'Department not found' }}
        renderRow={(line) => (
          <DetailsLine
            line={line}
            onAssign={(section) => may('update') && setAssigned(section)}
            onEditItem={edited.open}
          />
        )}
      />
      <AssignItemsToDepartmentModal {...assignment} isVisible={assigned === 'items'} />
      <AssignTeamMembersToDepartmentModal {...assignment} isVisible={assigned === 'teamMembers'} />
      <AssignCategoriesToDepartmentModal {...assignment} isVisible={assigned === 'categories'} />
      <EditItemModal
        isVisible
        item={edited.item}
        passedUnits={units}
        onItemUpdated={refreshDepartments}
        onClose={edited.close}
      />
    </Column>
  )
}
