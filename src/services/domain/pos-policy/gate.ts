/*
 * Stops an action that the register may not do now, first with an event and then with a typed
 * error. The policy, the decision and the lock are read from the store at each call. The caller's
 * figures are held against the policy's limits, and the rest is left to `canPerformPosAction`.
 * Nothing is evaluated anew, so the answer is only as fresh as the stored decision.
 */
import { appEvents } from '@/services/platform/events'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { PosPolicyAction, PosRuntimeMode } from '@/types/pos-policy'

import { canPerformPosAction } from './actions'

type RefusingMode = PosRuntimeMode | 'terminal-locked'

export class PosActionBlockedError extends Error {
  readonly name = 'PosActionBlockedError'
  readonly code = 'POS_ACTION_BLOCKED'

  constructor(
    readonly action: PosPolicyAction,
    readonly runtimeMode: RefusingMode,
    message = `Action ${action} is unavailable while POS is ${runtimeMode}`,
  ) {
    super(message)
  }
}

interface SaleFacts {
  amount?: number
  /** Sales on this device that the backend does not have yet. */
  pendingOfflineTransactions?: number
  providerSupportsOfflineCard?: boolean
}

/** Throws `PosActionBlockedError` unless this register may do it now. */
export function assertPosActionAllowed(action: PosPolicyAction, facts: SaleFacts = {}): void {
  const { policy, decision, terminalLocked } = usePosRuntimePolicyStore.getState()
  const { amount, pendingOfflineTransactions, providerSupportsOfflineCard } = facts
  const { maxOfflineTransactionAmount: maxAmount, maxPendingOfflineTransactions: maxPending } = policy

  const isUnverified = decision.mode !== 'online-verified'
  // Skipped when the policy sets no limit or the caller tells no amount.
  const isAmountExceeded =
    isUnverified && maxAmount !== null && typeof amount === 'number' && amount > maxAmount
  // The new sale is not in the count yet, hence `>=`: with a limit of 3, two waiting sales let a
  // third in.
  const isPendingExceeded =
    isUnverified &&
    maxPending !== null &&
    typeof pendingOfflineTransactions === 'number' &&
    pendingOfflineTransactions >= maxPending
  const isAllowed =
    !terminalLocked &&
    !isAmountExceeded &&
    !isPendingExceeded &&
    canPerformPosAction(action, decision, policy, providerSupportsOfflineCard === true)
  if (isAllowed) return

  // Tells the mode and the lock apart, while the error names only the lock when there is one.
  appEvents.emit('pos_policy_action_blocked', {
    action,
    mode: decision.mode,
    terminalLocked,
    policyVersion: policy.version,
    timestamp: Date.now(),
  })
  throw new PosActionBlockedError(action, terminalLocked ? 'terminal-locked' : decision.mode)
}
