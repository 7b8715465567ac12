/*
 * Reads departments as a list, with or without counts, and one at a time with details. The list
 * takes its location from the catalog scope and goes through readCatalogList under a key that
 * matches the chosen shape. The accessors at the end serve single records, and refreshDepartments
 * marks everything read here as stale.
 */
import { useQuery } from '@tanstack/react-query'

import {
  getDepartmentById,
  getDepartmentDetails,
  getDepartments,
  getDepartmentsWithCounts,
} from '@/services/domain/department-service'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { readCatalogList, useCatalogScope, wasChanged } from './catalog-list'
import { createRecordAccessors } from './record-accessors'

interface DepartmentListOptions {
  includeInactive?: boolean
  withCounts?: boolean
  locationId?: string | null
  enabled?: boolean
}

export function useDepartments({
  includeInactive = false,
  withCounts = false,
  locationId: chosenLocationId,
  enabled = true,
}: DepartmentListOptions = {}) {
  const scope = useCatalogScope(chosenLocationId)
  const { locationId } = scope
  // Rows with and without counts are kept under separate keys, so neither can replace the other in
  // the cache.
  const queryKey = withCounts
    ? queryKeys.departments.withCounts(locationId, includeInactive)
    : queryKeys.departments.list({ includeInactive, locationId })
  return useQuery({
    ...queryConfigs.static,
    // Items and members change their department in forms of their own, too.
    refetchOnMount: withCounts ? 'always' : wasChanged,
    queryKey,
    // Asking for counts or inactive departments rules out the snapshot, which is marked as holding
    // the plain active list only.
    queryFn: () =>
      readCatalogList({
        scope,
        queryKey,
        isInSnapshot: !withCounts && !includeInactive,
        // Both service functions take the same arguments, so only the function is chosen here.
        fromService: () =>
          (withCounts ? getDepartmentsWithCounts : getDepartments)(includeInactive, locationId),
      }),
    enabled,
  })
}

/**
 * Departments on screen are read again now, the others when they are next used. Callers get
 * nothing to wait for.
 */
export const refreshDepartments = () =>
  void queryClient.invalidateQueries({ queryKey: queryKeys.departments.all() })

export const {
  useRecord: useDepartment,
  useDetails: useDepartmentDetails,
  usePrefetchRecord: usePrefetchDepartment,
  usePrefetchDetails: usePrefetchDepartmentDetails,
} = createRecordAccessors({
  keyOf: queryKeys.departments.detail,
  getRecord: getDepartmentById,
  getDetails: getDepartmentDetails,
  // An answer can arrive without its department, and such details do not count as complete.
  isComplete: ({ department }) => Boolean(department),
})
