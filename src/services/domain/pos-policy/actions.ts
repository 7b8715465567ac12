import type { LocationPosPolicy, PosPolicyAction, PosRuntimeDecision } from '@/types/pos-policy'

import { DEFAULT_LOCATION_POS_POLICY } from './evaluate'

/**
 * Whether the decision allows the action. `providerSupportsOfflineCard` is the caller's word that this card can
 * be taken without a connection. Neither the terminal lock nor the limits are looked at.
 */
export function canPerformPosAction(
  action: PosPolicyAction,
  { mode }: PosRuntimeDecision,
  policy: LocationPosPolicy = DEFAULT_LOCATION_POS_POLICY,
  providerSupportsOfflineCard = false,
): boolean {
  if (action === 'cached.read' || action === 'pending.sync') return true
  if (mode === 'online-verified') return true
  if (mode === 'offline-blocked') return false
  const isFull = mode === 'offline-full'
  switch (action) {
    case 'sale.cash':
      return isFull || policy.allowRestrictedCash
    case 'sale.card.offline':
      return providerSupportsOfflineCard && (isFull || policy.allowRestrictedOfflineCard)
    case 'refund':
      return isFull && policy.allowFullOfflineRefunds
    default:
      return false
  }
}
