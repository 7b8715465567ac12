import { type QueryKey, useQuery } from '@tanstack/react-query'

import { queryClient, queryConfigs } from '@/services/platform/query-client'

import { PREFETCHED_DETAILS_MS, PREFETCHED_RECORD_MS } from './catalog-list'

interface Source<Row, Details> {
  keyOf: (id: string) => QueryKey
  getRecord: (id: string) => Promise<Row>
  getDetails: (id: string) => Promise<Details>
  /** False for a plain record, which lacks the details. */
  isComplete: (details: Details) => boolean
}

interface DetailsOptions<Details> {
  staleTime?: number
  initialData?: Details
}

/** The cached reads of a single category or department: the record, and what its details sheet shows. */
export function createRecordAccessors<Row, Details>(source: Source<Row, Details>) {
  const recordQuery = (id: string) => ({
    queryKey: source.keyOf(id),
    queryFn: () => source.getRecord(id),
  })

  /**
   * Details have an entry of their own below the record's: an edit writes the plain record there, and a screen
   * that took it for details would show a full category as empty.
   */
  const detailsQuery = (id: string) => ({
    queryKey: [...source.keyOf(id), 'details'],
    queryFn: () => source.getDetails(id),
  })

  const prefetchRecord = (id: string) =>
    void queryClient.prefetchQuery({ ...recordQuery(id), staleTime: PREFETCHED_RECORD_MS })
  const prefetchDetails = (id: string) =>
    void queryClient.prefetchQuery({ ...detailsQuery(id), staleTime: PREFETCHED_DETAILS_MS })

  return {
    useRecord: (id: string, { enabled = true } = {}) =>
      useQuery({ ...queryConfigs.static, ...recordQuery(id), enabled: enabled && Boolean(id) }),

    useDetails: (id: string, enabled = true, { staleTime, initialData }: DetailsOptions<Details> = {}) =>
      useQuery({
        ...queryConfigs.semiStatic,
        ...detailsQuery(id),
        staleTime: staleTime || queryConfigs.semiStatic.staleTime,
        initialData: initialData && source.isComplete(initialData) ? () => initialData : undefined,
        enabled: enabled && Boolean(id),
      }),

    usePrefetchRecord: () => prefetchRecord,
    usePrefetchDetails: () => prefetchDetails,
  }
}
