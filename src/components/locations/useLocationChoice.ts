import { useEffect } from 'react'

import { confirm } from '@/components/ui/confirm'
import { mayLeaveAllForms } from '@/components/ui/form/OpenForm'
import { useAuth } from '@/hooks/useAuth'
import { usePOSCart } from '@/hooks/usePOSCart'
import { requestLocationSwitch } from '@/services/app/location-switch'
import {
  useIsLoadingLocations,
  useLoadLocations,
  useLocations,
  useLocationStore,
} from '@/store/useLocationStore'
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

/** False for a member of one location only: at another, they could neither open the register nor switch it back. */
function mayComeBack(locationId: string): boolean {
  const { isOwner, currentTeamMember } = useTeamStore.getState()
  const workplace = currentTeamMember?.location_id
  // Staff of a deleted location may work at all others.
  const isBound = useLocationStore.getState().locations.some(({ id }) => id === workplace)
  return isOwner() || !isBound || workplace === locationId
}

const askToLeave = () =>
  confirm({
    title: 'You cannot sign in there',
    message:
      "Your PIN opens registers of this location only. After the switch, this one opens to the owner's PIN and to that of whoever works there.",
    confirmText: 'Switch',
  })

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
    (mayComeBack(locationId) || (await askToLeave())) &&
    requestLocationSwitch({
      locationId,
      holdsTicket,
      mayLeave: async () => (await mayLeaveAllForms()) && (!hasLines || askToEmptyCart()),
    })
}
