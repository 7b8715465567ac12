import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'

import { useIsInFront } from '@/hooks/useIsInFront'
import { getCustomers } from '@/services/domain/customer-service'
import { filterCustomers } from '@/services/domain/customer-service/search'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentLocation } from '@/store/useLocationStore'

const FRESH_MS = 3000
const RELOAD_MS = 30_000

const isFresh = ({ dataUpdatedAt }: { dataUpdatedAt: number }) => Date.now() - dataUpdatedAt < FRESH_MS

/**
 * The latest visitors, and what the backend finds when a refresh asks it for the typed text. Each answer is kept
 * under its own question: neither a late one nor the timer's replaces a search.
 */
export function useCustomerDirectory(online: boolean) {
  const locationId = useCurrentLocation()?.id
  const isInFront = useIsInFront()
  const [search, setSearch] = useState('')
  const options = { staleTime: FRESH_MS, gcTime: 0, retry: false }

  const latest = useQuery({
    ...options,
    queryKey: queryKeys.customers.list({ locationId, online }),
    queryFn: () => getCustomers({}, online),
    enabled: isInFront,
    refetchInterval: ({ state }) => online && state.data !== undefined && RELOAD_MS,
  })
  const found = useQuery({
    ...options,
    queryKey: queryKeys.customers.search(search),
    queryFn: () => filterCustomers({ search }),
    // First read by a refresh; from then on it follows what is saved.
    enabled: ({ state }) => online && isInFront && state.data !== undefined,
  })

  async function refresh() {
    const asked = search ? found : latest
    if (!isFresh(asked)) await asked.refetch()
  }

  function changeSearch(text: string) {
    setSearch(text)
    if (latest.isSuccess && !isFresh(latest)) void latest.refetch({ cancelRefetch: false })
  }

  const { data, isPending, isError, error } = found.data || found.isError ? found : latest
  return {
    search,
    changeSearch,
    /** The rows are the backend's answer to `search`. */
    isSearched: found.data !== undefined,
    query: { data: data ?? latest.data, isPending, isError, error, refetch: refresh },
  }
}
