import { useQuery } from '@tanstack/react-query'

import { getCustomers, type Customer } from '@/services/domain/customer-service'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { isOnlineState, useNetwork } from '@/services/platform/network-handler'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentLocation } from '@/store/useLocationStore'

/** The start-up fills the same entry. */
const keyOf = (locationId?: string | null) => queryKeys.customers.list({ includeInactive: false, locationId })

/** The location's latest visitors, read again for every screen that shows them. Offline, those last read. */
export function useCustomers() {
  const locationId = useCurrentLocation()?.id
  const isOnline = isOnlineState(useNetwork())
  return useQuery({
    queryKey: keyOf(locationId),
    queryFn: () => getCustomers(),
    enabled: isOnline,
    staleTime: 0,
    retry: false,
  })
}

/** Puts a new customer in front of the latest visitors, once. */
export function listCustomer(customer: Customer): void {
  queryClient.setQueryData<Customer[]>(keyOf(getCurrentLocationId()), (listed = []) =>
    listed.some(({ id }) => id === customer.id) ? listed : [customer, ...listed],
  )
}
