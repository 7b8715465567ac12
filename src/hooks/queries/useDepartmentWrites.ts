/*
 * Creates, changes and deletes departments, and assigns items, team members or categories to one
 * in bulk. Single writes adjust the cached detail and lists themselves and then refresh. Bulk
 * writes do not touch cached rows: they name the departments and the kind of record that moved,
 * and leave the rest to the refresh.
 */
import {
  bulkUpdateCategoryDepartment,
  bulkUpdateItemDepartment,
  bulkUpdateTeamMemberDepartment,
  createDepartment,
  deleteDepartment,
  updateDepartment,
} from '@/services/domain/department-service'
import { teamService } from '@/services/domain/team-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys, teamQueryKeys } from '@/services/platform/query-keys'
import type { Department } from '@/types/catalog'

import { dropFromLists, showInLists } from './shown-lists'
import { merging, orFail, type RecordEdit, removing, useWrite } from './useWrite'

const { categories, departments, items } = queryKeys

/**
 * Create and update both end here, so the detail entry and the lists hold the same saved record.
 */
function keep(department: Department) {
  queryClient.setQueryData(departments.detail(department.id), department)
  showInLists(departments.lists(), department)
}

export const useCreateDepartment = () =>
  useWrite({
    write: createDepartment,
    onDone: keep,
    refresh: [departments.all()],
    success: 'Department created successfully',
    failure: 'Failed to create department',
  })

export const useUpdateDepartment = () =>
  useWrite({
    // The whole edit goes to the service, while the anticipated change below uses only its changed
    // part.
    write: ({ id, edit }: RecordEdit<typeof updateDepartment>) => updateDepartment(id, edit),
    isRepeatable: true,
    // An open detail shows the new values at once; the lists follow when the record is saved.
    anticipate: ({ id, edit }) => [merging(departments.detail(id), edit.changed)],
    onDone: keep,
    refresh: [departments.all(), items.all()],
    success: 'Department updated successfully',
    failure: 'Failed to update department',
  })

export const useDeleteDepartment = () =>
  useWrite({
    write: deleteDepartment,
    isRepeatable: true,
    // Only the detail entry is anticipated as gone. A deletion that fails therefore has no list
    // rows to bring back.
    anticipate: (id) => [removing(departments.detail(id))],
    // Takes the row out by the id that was passed in, without waiting for the lists to be read
    // again.
    onDone: (_, id) => dropFromLists(departments.lists(), id),
    refresh: [departments.all(), items.all()],
    success: 'Department deleted successfully',
    failure: 'Failed to delete department',
  })

/** Null takes them out of their department. */
type Assignment<Ids extends string> = Record<Ids, string[]> & { departmentId: string | null }

/** `isQuiet`, here and below, is for a caller that tells the outcome itself. */
export function useBulkUpdateItemDepartment({ isQuiet = false } = {}) {
  // One text for two uses: it goes to orFail in either case, and to the toast only when the caller
  // is not quiet.
  const failure = 'Failed to assign items to department'
  return useWrite({
    // The departmentId is passed on as it is, null included, so the same call assigns and takes
    // out.
    write: ({ itemIds, departmentId }: Assignment<'itemIds'>) =>
      orFail(bulkUpdateItemDepartment(itemIds, departmentId), failure),
    refresh: [departments.all(), items.all()],
    ...(!isQuiet && { success: 'Items assigned to department successfully', failure }),
  })
}

export function useBulkUpdateTeamMemberDepartment({ isQuiet = false } = {}) {
  const failure = 'Failed to assign team members to department'
  // The team is read again without waiting, and a failure there is only logged: the assignment is
  // already stored by then and must not be reported as failed.
  return useWrite({
    write: ({ teamMemberIds, departmentId }: Assignment<'teamMemberIds'>) =>
      orFail(bulkUpdateTeamMemberDepartment(teamMemberIds, departmentId), failure),
    refresh: [departments.all(), teamQueryKeys.members()],
    // This read also renews the device's copy, which members need to clock in offline.
    onDone: () =>
      void teamService.getTeamMembers().catch((error) => console.warn('The team was not read again:', error)),
    ...(!isQuiet && { success: 'Team members assigned to department successfully', failure }),
  })
}

/**
 * Has no quiet mode, so its caller should not tell the outcome a second time.
 */
export function useBulkUpdateCategoryDepartment() {
  const failure = 'Failed to update categories'
  return useWrite({
    // Categories are refreshed here in place of items, as it is their own department that changes.
    write: ({ categoryIds, departmentId }: Assignment<'categoryIds'>) =>
      orFail(bulkUpdateCategoryDepartment(categoryIds, departmentId), failure),
    refresh: [departments.all(), categories.all()],
    success: 'Categories updated successfully',
    failure,
  })
}
