import { useQuery, type UseQueryResult } from '@tanstack/react-query'

import { useIsOnline } from '@/hooks/useIsOnline'
import { getCustomerById, getCustomers } from '@/services/domain/customer-service'
import { getCustomerActivity } from '@/services/domain/customer-service/activity'
import { findContacts } from '@/services/domain/customer-service/contact-import'
import { matchingCustomers } from '@/services/domain/customer-service/matching'
import type { Customer } from '@/services/domain/customer-service/records'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentLocation } from '@/store/useLocationStore'
import { pause } from '@/utils/time'

/** The start-up fills the same cache entry. */
const keyOf = (locationId?: string | null) => queryKeys.customers.list({ includeInactive: false, locationId })

/** Read for the screen that asks, and forgotten with it. */
const readAfresh = { staleTime: 0, gcTime: 0, retry: false } as const

/** The location's latest visitors, read again for every screen that shows them. Offline, all that the device has. */
export function useCustomers() {
  const queryKey = keyOf(useCurrentLocation()?.id)
  const isOnline = useIsOnline()
  return useQuery({
    queryKey,
    queryFn: async () => {
      if (isOnline) return getCustomers()
      const copies = await getCustomers({ limit: Infinity }, false)
      return copies.length > 0 ? copies : (queryClient.getQueryData<Customer[]>(queryKey) ?? [])
    },
    staleTime: 0,
    retry: false,
  })
}

const SEARCH_AFTER_MS = 250

export const MOST_FOUND = 200

/**
 * Shows matches among the listed customers at once, then those among all customers of the business. Otherwise a regular
 * of another location would get a second card.
 */
export function useCustomerSearch(
  listed: Pick<UseQueryResult<Customer[]>, 'data' | 'isPending' | 'isError' | 'error' | 'refetch'>,
  typed: string,
  isOnline: boolean,
) {
  const search = typed.trim()
  const found = useQuery({
    ...readAfresh,
    queryKey: [...queryKeys.customers.search(search), { isOnline }],
    queryFn: async ({ signal }) => {
      await pause(SEARCH_AFTER_MS)
      return signal.aborted ? [] : getCustomers({ search, limit: MOST_FOUND, everywhere: true }, isOnline)
    },
    enabled: search !== '',
  })
  const listedRows = listed.data ?? []
  const others = found.data?.filter(({ id }) => !listedRows.some((customer) => customer.id === id)) ?? []
  return {
    query: found.isLoading || found.isError ? found : listed,
    rows: search ? matchingCustomers([...listedRows, ...others], search) : listedRows,
    refetch: search ? found.refetch : listed.refetch,
  }
}

/** Puts a new customer in front of the latest visitors, once. */
export function listCustomer(customer: Customer): void {
  queryClient.setQueryData<Customer[]>(keyOf(getCurrentLocationId()), (listed = []) =>
    listed.some(({ id }) => id === customer.id) ? listed : [customer, ...listed],
  )
}

/** Null for a customer who does not exist. */
export const useCustomer = (id: string | null | undefined, online = true) =>
  useQuery({
    ...readAfresh,
    queryKey: [...queryKeys.customers.detail(id ?? ''), { online }],
    queryFn: () => getCustomerById(id!, online),
    enabled: Boolean(id),
  })

/** `spent` is the customer's total in a list. When it has changed, another register has sold to them: read again. */
export const useCustomerActivity = (id: string, online = true, spent?: number) =>
  useQuery({
    ...readAfresh,
    queryKey: [...queryKeys.customers.detail(id), 'activity', { online, spent }],
    placeholderData: (shown, before) => (before?.queryKey.includes(id) ? shown : undefined),
    queryFn: async () => {
      const activity = await getCustomerActivity(id, online)
      if (activity.hasFailed) throw new Error('Failed to load customer activity')
      return activity
    },
  })

/** The device's address book; null when the user does not allow it. */
export const useContacts = () => useQuery({ ...readAfresh, queryKey: ['contacts'], queryFn: findContacts })
