import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useCanChargeCart, useCurrentTeamMember } from '@/store/useTeamStore'

/** Why the operator may not charge the cart; null for one who may. */
export function useChargeRefusal(): [title: string, message: string] | null {
  const mayCharge = useCanChargeCart()
  const allowOwnerCheckout = useCheckoutSettingsStore((settings) => settings.allowOwnerCheckout)
  if (isBusinessOwnerTeamMember(useCurrentTeamMember()) && !allowOwnerCheckout) {
    return [
      'Owner checkout disabled',
      'Owner checkout is disabled in checkout settings. Please clock in with a non-owner team member to complete this sale.',
    ]
  }
  return mayCharge ? null : ['Permission required', 'Your assigned role does not allow charging the cart.']
}
