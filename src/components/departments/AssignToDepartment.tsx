import { useDepartmentCandidates } from '@/hooks/queries/useDepartmentCandidates'
import {
  useBulkUpdateCategoryDepartment,
  useBulkUpdateItemDepartment,
  useBulkUpdateTeamMemberDepartment,
} from '@/hooks/queries/useDepartmentWrites'
import {
  listCategoryCandidates,
  listItemCandidates,
  listTeamMemberCandidates,
} from '@/services/domain/department-candidates'
import { useCurrentLocation } from '@/store/useLocationStore'

import { Assignment } from './assign/Assignment'
import { CATEGORIES, type Kind, TEAM_MEMBERS, useItemKind } from './assign/kinds'

export interface AssignToDepartmentProps {
  departmentId: string
  departmentName: string
  isVisible: boolean
  onClose: () => void
}

export function AssignItemsToDepartmentModal({
  onItemsAssigned,
  ...modal
}: AssignToDepartmentProps & { onItemsAssigned?: () => void }) {
  const { mutateAsync } = useBulkUpdateItemDepartment({ isQuiet: true })
  return (
    <WhileVisible
      {...modal}
      kind={useItemKind()}
      list={listItemCandidates}
      allAssigned={`All items are already assigned to ${modal.departmentName} or other departments`}
      assign={(itemIds) => mutateAsync({ itemIds, departmentId: modal.departmentId })}
      onAssigned={onItemsAssigned}
    />
  )
}

export function AssignCategoriesToDepartmentModal({
  onCategoriesAssigned,
  ...modal
}: AssignToDepartmentProps & { onCategoriesAssigned?: () => void }) {
  const { mutateAsync } = useBulkUpdateCategoryDepartment()
  return (
    <WhileVisible
      {...modal}
      kind={CATEGORIES}
      list={listCategoryCandidates}
      allAssigned={`All categories are already assigned to ${modal.departmentName}`}
      assign={(categoryIds) => mutateAsync({ categoryIds, departmentId: modal.departmentId })}
      onAssigned={onCategoriesAssigned}
    />
  )
}

export function AssignTeamMembersToDepartmentModal({
  onTeamMembersAssigned,
  ...modal
}: AssignToDepartmentProps & { onTeamMembersAssigned?: () => void }) {
  const { mutateAsync } = useBulkUpdateTeamMemberDepartment({ isQuiet: true })
  return (
    <WhileVisible
      {...modal}
      kind={TEAM_MEMBERS}
      list={listTeamMemberCandidates}
      allAssigned={`All team members are already assigned to ${modal.departmentName} or other departments`}
      assign={(teamMemberIds) => mutateAsync({ teamMemberIds, departmentId: modal.departmentId })}
      onAssigned={onTeamMembersAssigned}
    />
  )
}

interface SheetProps<Row> extends Omit<AssignToDepartmentProps, 'isVisible'> {
  kind: Kind<Row>
  list: (departmentId: string) => Promise<Row[]>
  allAssigned: string
  assign: (ids: string[]) => Promise<unknown>
  onAssigned?: () => void
}

/** Begins afresh at each opening, and for another department or location. */
function WhileVisible<Row extends { id: string }>({
  isVisible,
  ...sheet
}: SheetProps<Row> & { isVisible: boolean }) {
  const locationId = useCurrentLocation()?.id
  return isVisible ? <Sheet key={`${sheet.departmentId} ${locationId}`} {...sheet} /> : null
}

function Sheet<Row extends { id: string }>({
  departmentId,
  departmentName,
  list,
  ...frame
}: SheetProps<Row>) {
  const query = useDepartmentCandidates(frame.kind.plural, departmentId, list)
  return <Assignment {...frame} target={departmentName} query={query} candidates={query.data} />
}
