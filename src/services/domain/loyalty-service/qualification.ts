import { supabase } from '@/services/platform/supabase'

import { settleLoyalty } from './accrual'

export interface LoyaltyQualification {
  qualified: boolean
  paymentId: number
  customerId: string | null
  pointsEarned: number
  basePoints: number
  bonusPoints: number
  reason: string
  balanceAfter: number
  lifetimeEarned: number
  tierName: string | null
  transactionId: string | null
}

const NO_DATA = 'No loyalty qualification data found for this payment.'

export const unqualified = (paymentId: number, reason: string): LoyaltyQualification => ({
  qualified: false,
  paymentId,
  customerId: null,
  pointsEarned: 0,
  basePoints: 0,
  bonusPoints: 0,
  reason,
  balanceAfter: 0,
  lifetimeEarned: 0,
  tierName: null,
  transactionId: null,
})

/**
 * Waits until the sale's points are booked. Throws when that or a read fails: it must not look like a sale without
 * points.
 */
export async function getLoyaltyQualificationByPayment(paymentId: number): Promise<LoyaltyQualification> {
  if ((await settleLoyalty()).includes(paymentId))
    throw new Error('The points of this purchase are not booked yet.')
  const { data: payment } = await supabase
    .from('payments')
    .select('customer_id')
    .eq('id', paymentId)
    .maybeSingle()
    .throwOnError()
  if (!payment) return unqualified(paymentId, NO_DATA)
  const customerId = payment.customer_id
  if (!customerId) return unqualified(paymentId, 'No customer was attached to this payment.')

  const [{ data: earned }, { data: wallet }] = await Promise.all([
    supabase
      .from('loyalty_transactions')
      .select('id, points_amount, balance_after, reason, rule_snapshot')
      .match({ payment_id: paymentId, transaction_type: 'earn' })
      .order('created_at', { ascending: false })
      .limit(1)
      .maybeSingle()
      .throwOnError(),
    supabase
      .from('customer_loyalty_wallets')
      .select('points_balance, lifetime_earned, tier:loyalty_tiers(name)')
      .eq('customer_id', customerId)
      .maybeSingle()
      .throwOnError(),
  ])
  const standing = {
    ...unqualified(
      paymentId,
      'Customer was eligible for loyalty tracking, but no points were earned for this purchase.',
    ),
    customerId,
    balanceAfter: earned?.balance_after ?? wallet?.points_balance ?? 0,
    lifetimeEarned: wallet?.lifetime_earned ?? 0,
    tierName: wallet?.tier?.name ?? null,
  }
  if (!earned) return standing
  const qualified = earned.points_amount > 0
  const { basePoints = 0, bonusPoints = 0 } = (earned.rule_snapshot ?? {}) as Record<string, number>
  return {
    ...standing,
    qualified,
    pointsEarned: earned.points_amount,
    basePoints,
    bonusPoints,
    reason: qualified
      ? 'Customer qualified and earned loyalty points from this purchase.'
      : earned.reason || NO_DATA,
    transactionId: earned.id,
  }
}
