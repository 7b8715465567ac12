import { useEffect } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { usePOSCart } from '@/hooks/usePOSCart'
import { requestLocationSwitch, type SwitchRequest } from '@/services/app/location-switch'
import { useIsLoadingLocations, useLoadLocations, useLocations } from '@/store/useLocationStore'

/** The owner's locations, read anew for each screen that opens with them. Offline the device's list stays. */
export function useFreshLocations() {
  const userId = useAuth().user?.id
  const loadLocations = useLoadLocations()
  useEffect(() => {
    if (userId) void loadLocations(userId)
  }, [userId, loadLocations])
  return {
    locations: useLocations(),
    isLoading: useIsLoadingLocations(),
    reload: () => userId && loadLocations(userId),
  }
}

export function useRequestSwitch() {
  const holdsTicket = usePOSCart((cart) => cart.currentTicketId !== null)
  return (request: Omit<SwitchRequest, 'holdsTicket'>) => requestLocationSwitch({ ...request, holdsTicket })
}
