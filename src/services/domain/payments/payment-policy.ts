import { executeSelectQuery } from '@/services/platform/database/engine'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { PosPolicyAction } from '@/types/pos-policy'

import { assertPosActionAllowed } from '../pos-policy/gate'

interface PolicyOptions {
  providerSupportsOfflineCard?: boolean
}

async function countPendingSales(): Promise<number> {
  const [row] = await executeSelectQuery<{ count: number }>(
    "SELECT COUNT(*) AS count FROM payments WHERE sync_status = 'pending'",
  )
  return row?.count ?? 0
}

/** Throws `PosActionBlockedError` unless this register may take the payment now. */
export async function assertPaymentPolicy(
  action: PosPolicyAction,
  amount: number,
  { providerSupportsOfflineCard }: PolicyOptions = {},
): Promise<void> {
  const { decision, policy } = usePosRuntimePolicyStore.getState()
  const isCounted = decision.mode !== 'online-verified' && policy.maxPendingOfflineTransactions !== null
  assertPosActionAllowed(action, {
    amount,
    pendingOfflineTransactions: isCounted ? await countPendingSales() : undefined,
    providerSupportsOfflineCard,
  })
}

/** The same for a payment without a gateway: a bank's own terminal works without this register. */
export function assertManualRecordedPaymentPolicy(label: string, amount: number): Promise<void> {
  if (label.trim().toLowerCase() === 'cash') return assertPaymentPolicy('sale.cash', amount)
  return usePosRuntimePolicyStore.getState().decision.mode === 'online-verified'
    ? assertPaymentPolicy('sale.card.online', amount)
    : assertPaymentPolicy('sale.card.offline', amount, { providerSupportsOfflineCard: true })
}
