/*
 * Joins three reads for one screen: the latest customers, the search among them and beyond, and a
 * total. The latest list feeds useCustomerSearch, which decides the rows and the query state to
 * show. The total is asked of the backend only when the rows cannot tell it.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'

import { useIsInFront } from '@/hooks/useIsInFront'
import { countCustomers, getCustomers } from '@/services/domain/customer-service'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentLocation } from '@/store/useLocationStore'

import { MOST_FOUND, useCustomerSearch } from './useCustomers'

/**
 * Used twice: as the stale time of the queries and as the shortest gap between two refreshes in
 * refresh.
 */
const FRESH_MS = 3000
const RELOAD_MS = 30_000

/** The latest visitors, and whoever matches the typed text. */
export function useCustomerDirectory(online: boolean) {
  const locationId = useCurrentLocation()?.id
  const isInFront = useIsInFront()
  const [search, changeSearch] = useState('')
  const options = { staleTime: FRESH_MS, gcTime: 0, retry: false }

  const latest = useQuery({
    ...options,
    queryKey: queryKeys.customers.list({ locationId, online }),
    queryFn: () => getCustomers({}, online),
    enabled: isInFront,
    // Polling needs a first successful answer. Offline, or while there is no data, this gives
    // false and no timer runs.
    refetchInterval: ({ state }) => online && state.data !== undefined && RELOAD_MS,
  })
  const { query, rows, refetch } = useCustomerSearch(latest, search, online)
  const wanted = search.trim()
  // Fewer rows than the search limit count as all matches: 57 rows give a count of 57 without a
  // request, while 200 may be cut off and need the total.
  const isWhole = wanted !== '' && rows.length < MOST_FOUND
  const total = useQuery({
    ...options,
    queryKey: queryKeys.customers.list({ locationId, counted: wanted }),
    // The count must cover the same customers as the search, hence everywhere.
    queryFn: () => countCustomers(wanted ? { search: wanted, everywhere: true } : {}),
    enabled: online && isInFront && !isWhole,
  })

  async function refresh() {
    // Without a search, a list read 2 seconds ago is kept, and one read 4 seconds ago is read
    // again. A search is always repeated.
    if (!wanted && Date.now() - latest.dataUpdatedAt < FRESH_MS) return
    await Promise.all([refetch(), !isWhole && total.refetch()])
  }

  return {
    search,
    changeSearch,
    rows,
    /** Of all that match, listed or not. Unknown without the backend. */
    count: online && !query.isError ? (isWhole ? rows.length : total.data) : undefined,
    query: { ...query, refetch: refresh },
  }
}
