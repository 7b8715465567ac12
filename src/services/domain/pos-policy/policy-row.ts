import type { Database } from '@/types/database'
import type { LocationPosPolicy } from '@/types/pos-policy'

import { DEFAULT_LOCATION_POS_POLICY } from './evaluate'

/** Every column may be missing: an older backend lacks some, and decimals may come as text. */
type PolicyRow = { [Column in keyof Database['public']['Tables']['location_pos_policies']['Row']]?: unknown }

const numberOr = <Default>(value: unknown, fallback: Default) => (value == null ? fallback : Number(value))

/** A location without a row has the default policy, which is off; one with a row has it on unless it says no. */
export function toLocationPosPolicy(row: PolicyRow | null | undefined): LocationPosPolicy {
  if (!row) return { ...DEFAULT_LOCATION_POS_POLICY }
  return {
    version: numberOr(row.version, DEFAULT_LOCATION_POS_POLICY.version),
    enabled: row.enabled !== false,
    idleLockSeconds: numberOr(row.idle_lock_seconds, DEFAULT_LOCATION_POS_POLICY.idleLockSeconds),
    fullOfflineHours: numberOr(row.full_offline_hours, DEFAULT_LOCATION_POS_POLICY.fullOfflineHours),
    restrictedOfflineHours: numberOr(
      row.restricted_offline_hours,
      DEFAULT_LOCATION_POS_POLICY.restrictedOfflineHours,
    ),
    allowRestrictedCash: row.allow_restricted_cash !== false,
    allowRestrictedOfflineCard: row.allow_restricted_offline_card !== false,
    allowFullOfflineRefunds: row.allow_full_offline_refunds === true,
    maxOfflineTransactionAmount: numberOr(row.max_offline_transaction_amount, null),
    maxPendingOfflineTransactions: numberOr(row.max_pending_offline_transactions, null),
  }
}
