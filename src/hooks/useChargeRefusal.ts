/*
 * Combines the operator's rights, the cart and the checkout settings into one answer for the
 * screen. The checks run from owner to charging to completing, and the first that fails supplies
 * the title and message.
 */
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useCanChargeCart, useCanCompleteTickets, useCurrentTeamMember } from '@/store/useTeamStore'

import { usePOSCart } from './usePOSCart'

/** Why the operator may not charge the cart, or null. Charging a ticket completes it, which needs a right of its own. */
export function useChargeRefusal(): [title: string, message: string] | null {
  const mayCharge = useCanChargeCart()
  const mayComplete = useCanCompleteTickets()
  const holdsTicket = usePOSCart((cart) => cart.currentTicketId !== null)
  const allowOwnerCheckout = useCheckoutSettingsStore((settings) => settings.allowOwnerCheckout)
  // The current team member is read on the left of the && so that its hook runs in every render.
  // On the right it would be skipped while owner checkout is allowed, and React needs the same
  // hooks each time.
  if (isBusinessOwnerTeamMember(useCurrentTeamMember()) && !allowOwnerCheckout) {
    return [
      'Owner checkout disabled',
      'Owner checkout is disabled in checkout settings. Please clock in with a non-owner team member to complete this sale.',
    ]
  }
  if (!mayCharge) return ['Permission required', 'Your assigned role does not allow charging the cart.']
  if (holdsTicket && !mayComplete)
    return ['Permission required', "You don't have permission to complete tickets."]
  return null
}
