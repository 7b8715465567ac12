import { type QueryKey, useQuery } from '@tanstack/react-query'

import { useOnReconnect } from '@/hooks/useOnReconnect'
import { queryConfigs } from '@/services/platform/query-client'

/**
 * Floors and tables rarely change, so their lists are kept. Two kinds are not trusted: one that a write outdated
 * while it was off the screen, and an empty one, which is also what a device without a network or copies answers.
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
