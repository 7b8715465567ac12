import {
  bulkUpdateCategoryDepartment,
  bulkUpdateItemDepartment,
  bulkUpdateTeamMemberDepartment,
  createDepartment,
  deleteDepartment,
  updateDepartment,
} from '@/services/domain/department-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Department } from '@/types/catalog'

import { type Change, merging, orFail, removing, useWrite } from './useWrite'

const { categories, departments, items } = queryKeys

const keep = (department: Department) =>
  void queryClient.setQueryData(departments.detail(department.id), department)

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
    write: ({ id, data }: Change<typeof updateDepartment>) => updateDepartment(id, data),
    isRepeatable: true,
    anticipate: ({ id, data }) => [merging(departments.detail(id), data)],
    onDone: keep,
    refresh: [departments.all(), items.all()],
    success: 'Department updated successfully',
    failure: 'Failed to update department',
  })

export const useDeleteDepartment = () =>
  useWrite({
    write: deleteDepartment,
    isRepeatable: true,
    anticipate: (id) => [removing(departments.detail(id))],
    refresh: [departments.all(), items.all()],
    success: 'Department deleted successfully',
    failure: 'Failed to delete department',
  })

/** Null takes them out of their department. */
type Assignment<Ids extends string> = Record<Ids, string[]> & { departmentId: string | null }

export function useBulkUpdateItemDepartment() {
  const failure = 'Failed to assign items to department'
  return useWrite({
    write: ({ itemIds, departmentId }: Assignment<'itemIds'>) =>
      orFail(bulkUpdateItemDepartment(itemIds, departmentId), failure),
    refresh: [departments.all(), items.all()],
    success: 'Items assigned to department successfully',
    failure,
  })
}

export function useBulkUpdateTeamMemberDepartment() {
  const failure = 'Failed to assign team members to department'
  return useWrite({
    write: ({ teamMemberIds, departmentId }: Assignment<'teamMemberIds'>) =>
      orFail(bulkUpdateTeamMemberDepartment(teamMemberIds, departmentId), failure),
    refresh: [departments.all(), ['team-members']],
    success: 'Team members assigned to department successfully',
    failure,
  })
}

export function useBulkUpdateCategoryDepartment() {
  const failure = 'Failed to update categories'
  return useWrite({
    write: ({ categoryIds, departmentId }: Assignment<'categoryIds'>) =>
      orFail(bulkUpdateCategoryDepartment(categoryIds, departmentId), failure),
    refresh: [departments.all(), categories.all()],
    success: 'Categories updated successfully',
    failure,
  })
}
