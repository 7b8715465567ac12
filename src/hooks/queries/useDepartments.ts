import { useQuery } from '@tanstack/react-query'

import {
  getDepartmentById,
  getDepartmentDetails,
  getDepartments,
  getDepartmentsWithCounts,
  type DepartmentDetails,
} from '@/services/domain/department-service'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { PREFETCHED_DETAILS_MS, PREFETCHED_RECORD_MS, readCatalogList, useCatalogScope } from './catalog-list'

interface DepartmentListOptions {
  includeInactive?: boolean
  withCounts?: boolean
  locationId?: string | null
  enabled?: boolean
}

export function useDepartments({
  includeInactive = false,
  withCounts = false,
  locationId: givenLocationId,
  enabled = true,
}: DepartmentListOptions = {}) {
  const scope = useCatalogScope(givenLocationId)
  const { locationId } = scope
  const queryKey = withCounts
    ? queryKeys.departments.withCounts(locationId)
    : queryKeys.departments.list({ includeInactive, locationId })
  return useQuery({
    ...queryConfigs.static,
    queryKey,
    queryFn: () =>
      readCatalogList({
        scope,
        queryKey,
        isInSnapshot: !withCounts && !includeInactive,
        fromService: () =>
          (withCounts ? getDepartmentsWithCounts : getDepartments)(includeInactive, locationId),
      }),
    enabled,
  })
}

const departmentQuery = (id: string) => ({
  queryKey: queryKeys.departments.detail(id),
  queryFn: () => getDepartmentById(id),
})

export const useDepartment = (id: string, { enabled = true } = {}) =>
  useQuery({ ...queryConfigs.static, ...departmentQuery(id), enabled: enabled && Boolean(id) })

/** Below the record's own entry, as those of a category are: an edit writes the plain record there. */
const detailsQuery = (id: string) => ({
  queryKey: [...queryKeys.departments.detail(id), 'details'] as const,
  queryFn: () => getDepartmentDetails(id),
})

interface DetailsOptions {
  staleTime?: number
  initialData?: DepartmentDetails
}

export const useDepartmentDetails = (
  id: string,
  enabled = true,
  { staleTime, initialData }: DetailsOptions = {},
) =>
  useQuery({
    ...queryConfigs.semiStatic,
    ...detailsQuery(id),
    staleTime: staleTime || queryConfigs.semiStatic.staleTime,
    initialData: initialData?.department ? initialData : undefined,
    enabled: enabled && Boolean(id),
  })

const prefetchDetails = (id: string) =>
  void queryClient.prefetchQuery({ ...detailsQuery(id), staleTime: PREFETCHED_DETAILS_MS })

export const usePrefetchDepartmentDetails = () => prefetchDetails

const prefetchDepartment = (id: string) =>
  void queryClient.prefetchQuery({ ...departmentQuery(id), staleTime: PREFETCHED_RECORD_MS })

export const usePrefetchDepartment = () => prefetchDepartment
