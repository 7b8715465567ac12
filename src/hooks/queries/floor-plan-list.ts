import { type QueryKey, useQuery } from '@tanstack/react-query'

import { useOnReconnect } from '@/hooks/useOnReconnect'
import { queryConfigs } from '@/services/platform/query-client'

/**
 * Floors and tables rarely change, so their lists are not read again for each screen. There are two exceptions: a list
 * that a write has outdated, and an empty one, since the device may have been offline without copies.
 */
export function useFloorPlanList<Row>(
  queryKey: QueryKey,
  queryFn: () => Promise<Row[]>,
  enabled: boolean,
  refetchInterval?: number,
) {
  const query = useQuery({
    ...queryConfigs.static,
    queryKey,
    queryFn,
    enabled,
    ...(refetchInterval && { refetchInterval }),
    refetchOnMount: ({ state }) =>
      (Boolean(refetchInterval) || state.isInvalidated || !state.data?.length) && 'always',
  })
  useOnReconnect(() => enabled && !query.data?.length && query.refetch())
  return query
}
