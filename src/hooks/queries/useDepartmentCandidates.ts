/*
 * Runs the caller's `list` as a query keyed by sort, department and location; `list` itself is not
 * in the key, so callers with different rows need different values of `sort`.
 */
import { useQuery } from '@tanstack/react-query'

import { queryKeys } from '@/services/platform/query-keys'

import { useCatalogScope } from './catalog-list'

/** Read each time the form opens, and not cached. */
export function useDepartmentCandidates<Row>(
  sort: string,
  departmentId: string,
  list: (departmentId: string) => Promise<Row[]>,
) {
  const { locationId } = useCatalogScope()
  return useQuery({
    queryKey: queryKeys.departments.candidates(sort, departmentId, locationId),
    queryFn: () => list(departmentId),
    gcTime: 0,
    retry: false,
  })
}
