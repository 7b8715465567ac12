import type { LocationPosPolicy, PosRuntimeDecision } from '@/types/pos-policy'

/** For a location without a policy: nothing is restricted. */
export const DEFAULT_LOCATION_POS_POLICY: Readonly<LocationPosPolicy> = {
  version: 1,
  enabled: false,
  idleLockSeconds: 40,
  fullOfflineHours: 24,
  restrictedOfflineHours: 48,
  allowRestrictedCash: true,
  allowRestrictedOfflineCard: true,
  allowFullOfflineRefunds: false,
  maxOfflineTransactionAmount: null,
  maxPendingOfflineTransactions: null,
}

/** Clocks drift and are corrected. One that goes back by more than this was turned back. */
export const POS_POLICY_CLOCK_ROLLBACK_TOLERANCE_MS = 300_000

const HOUR_MS = 3_600_000

/** The decision where the policy is off. */
export const UNRESTRICTED_DECISION: Readonly<PosRuntimeDecision> = {
  mode: 'online-verified',
  resumeAction: 'full-recovery',
  verificationAgeMs: null,
  reason: 'hard-recovery',
}

/** All times are of this device's clock, in epoch ms. */
export interface PosRuntimeEvaluationInput {
  policy?: LocationPosPolicy
  now: number
  online: boolean
  lastServerVerifiedAt: number | null
  lastObservedAt?: number | null
  /** Since the register was last touched. */
  inactivityMs: number
  /** A team member is clocked in on this terminal. */
  operatorActive: boolean
  /** The first evaluation since the process started. */
  processRestart?: boolean
  /** The verification belongs to another user. */
  identityChanged?: boolean
  /** The verification belongs to another location. */
  locationChanged?: boolean
  sessionValid: boolean
  /** The data on this device may be trusted. */
  cacheSafe: boolean
}

type Judgement = Pick<PosRuntimeDecision, 'mode' | 'reason'>

function judgeOffline(
  policy: LocationPosPolicy,
  clockTurnedBack: boolean,
  verificationAgeMs: number | null,
): Judgement {
  if (clockTurnedBack) return { mode: 'offline-blocked', reason: 'clock-rollback' }
  if (verificationAgeMs === null) return { mode: 'offline-blocked', reason: 'missing-verification' }
  const fullMs = Math.max(0, policy.fullOfflineHours) * HOUR_MS
  const restrictedMs = Math.max(0, policy.restrictedOfflineHours) * HOUR_MS
  if (verificationAgeMs < fullMs) return { mode: 'offline-full', reason: 'within-offline-window' }
  if (verificationAgeMs < fullMs + restrictedMs) {
    return { mode: 'offline-restricted', reason: 'restricted-offline-window' }
  }
  return { mode: 'offline-blocked', reason: 'offline-window-expired' }
}

export function evaluatePosRuntimePolicy({
  policy = DEFAULT_LOCATION_POS_POLICY,
  now,
  online,
  lastServerVerifiedAt,
  lastObservedAt = null,
  inactivityMs,
  operatorActive,
  processRestart = false,
  identityChanged = false,
  locationChanged = false,
  sessionValid,
  cacheSafe,
}: PosRuntimeEvaluationInput): PosRuntimeDecision {
  if (!policy.enabled) return UNRESTRICTED_DECISION

  const isBehind = (seen: number | null) =>
    seen !== null && now + POS_POLICY_CLOCK_ROLLBACK_TOLERANCE_MS < seen
  const verificationAgeMs = lastServerVerifiedAt === null ? null : Math.max(0, now - lastServerVerifiedAt)
  const { mode, reason }: Judgement = online
    ? { mode: 'online-verified', reason: 'online' }
    : judgeOffline(policy, isBehind(lastObservedAt) || isBehind(lastServerVerifiedAt), verificationAgeMs)

  if (processRestart || identityChanged || locationChanged || !sessionValid || !cacheSafe) {
    return { mode, resumeAction: 'full-recovery', verificationAgeMs, reason: 'hard-recovery' }
  }
  if (operatorActive && inactivityMs >= Math.max(0, policy.idleLockSeconds) * 1000) {
    return { mode, resumeAction: 'pin-lock', verificationAgeMs, reason: 'idle-lock' }
  }
  return { mode, resumeAction: 'instant-resume', verificationAgeMs, reason }
}
