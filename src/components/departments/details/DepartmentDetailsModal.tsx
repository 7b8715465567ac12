import { useEffect, useMemo, useRef, useState } from 'react'

import { EditItemModal } from '@/components/item-editor/EditItemModal'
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
import type { CatalogItem, Department } from '@/types/catalog'

import {
  AssignCategoriesToDepartmentModal,
  AssignItemsToDepartmentModal,
  AssignTeamMembersToDepartmentModal,
} from '../AssignToDepartment'
import { DepartmentActions } from './DepartmentActions'
import { DetailsLine } from './DetailsLine'
import { listLines, type SectionName } from './lines'

const MAY_NOT_EDIT_ITEMS =
  "You don't have permission to edit items. Only owners and managers can edit existing items."

interface DepartmentDetailsModalProps {
  /** As the list holds it: shown until the details have loaded. */
  department: Department
  onClose: () => void
}

/** Takes the place of the tab's list. */
export function DepartmentDetailsModal({ department: listed, onClose }: DepartmentDetailsModalProps) {
  const query = useDepartmentDetails(listed.id, true, { staleTime: PREFETCHED_DETAILS_MS })
  const details = query.data
  const department = details?.department ?? listed
  const { searchQuery } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  // An item may be sold in a unit that is no longer active.
  const units = usePreloadedUnits({ includeInactive: true }).data
  const may = usePermissionGuard('inventory')
  const [assigned, setAssigned] = useState<SectionName | null>(null)
  const [editedItem, setEditedItem] = useState<CatalogItem | null>(null)
  const lines = useMemo(() => details && listLines(details, searchQuery), [details, searchQuery])

  function leave() {
    setSearchQuery('')
    onClose()
  }
  const isInFront = useIsInFront()
  useBackAction(leave, isInFront)

  // A member may have been changed on the screen that lay above.
  const wasCovered = useRef(false)
  useEffect(() => {
    if (!isInFront) return
    if (wasCovered.current) refreshDepartments()
    return () => void (wasCovered.current = true)
  }, [isInFront])

  const assignment = {
    departmentId: department.id,
    departmentName: department.name,
    onClose: () => setAssigned(null),
  }
  return (
    <Column fill gap={0}>
      <ScreenHeader
        title={department.name}
        onBack={leave}
        actions={<DepartmentActions department={department} details={details} onDeleted={leave} />}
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
            onEditItem={(item) => may('update', MAY_NOT_EDIT_ITEMS) && setEditedItem(item)}
          />
        )}
      />
      <AssignItemsToDepartmentModal {...assignment} isVisible={assigned === 'items'} />
      <AssignTeamMembersToDepartmentModal {...assignment} isVisible={assigned === 'teamMembers'} />
      <AssignCategoriesToDepartmentModal {...assignment} isVisible={assigned === 'categories'} />
      <EditItemModal
        isVisible={editedItem !== null}
        item={editedItem}
        passedUnits={units}
        onItemUpdated={refreshDepartments}
        onClose={() => setEditedItem(null)}
      />
    </Column>
  )
}
