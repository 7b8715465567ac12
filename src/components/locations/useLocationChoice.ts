import { useEffect } from 'react'

import { confirm } from '@/components/ui/confirm'
import { useAuth } from '@/hooks/useAuth'
import { usePOSCart } from '@/hooks/usePOSCart'
import { requestLocationSwitch } from '@/services/app/location-switch'
import { hasStaffAt } from '@/services/domain/team-service/clock-gate'
import { useIsLoadingLocations, useLoadLocations, useLocations } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'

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

/** A manager of another location could neither open the register there nor bring it back. */
async function acceptsOwnersPin(locationId: string): Promise<boolean> {
  if (useTeamStore.getState().isOwner() || (await hasStaffAt(locationId))) return true
  return confirm({
    title: 'Only the owner can sign in there',
    message:
      "Nobody else works at this location. After the switch, the register opens only to the owner's PIN.",
    confirmText: 'Switch',
  })
}

const askToEmptyCart = () =>
  confirm({
    title: 'Empty the cart?',
    message: 'What is in the cart belongs to this location. A switch to another one empties it.',
    confirmText: 'Empty and switch',
    isDestructive: true,
  })

/** The cart provider empties the cart, once the other location is loaded. */
export function useRequestSwitch() {
  const holdsTicket = usePOSCart((cart) => cart.currentTicketId !== null)
  const hasLines = usePOSCart((cart) => cart.items.length > 0)
  return async (locationId: string) =>
    (await acceptsOwnersPin(locationId)) &&
    requestLocationSwitch({ locationId, holdsTicket, ...(hasLines && { askToEmptyCart }) })
}
