/** How long a register may sell without a connection, and when it locks itself. One per location. */
export interface LocationPosPolicy {
  version: number
  enabled: boolean
  idleLockSeconds: number
  /** How long everything works offline, counted from the last server verification. */
  fullOfflineHours: number
  /** How long a restricted register works after that. */
  restrictedOfflineHours: number
  allowRestrictedCash: boolean
  allowRestrictedOfflineCard: boolean
  allowFullOfflineRefunds: boolean
  /** In the shop's currency; null is no limit. */
  maxOfflineTransactionAmount: number | null
  /** With this many unsent sales, further ones are refused. Null is no limit. */
  maxPendingOfflineTransactions: number | null
}

/** When one user at one location last reached the backend. All times are epoch milliseconds. */
export interface PosServerVerification {
  userId: string
  locationId: string
  policyVersion: number
  /** By the backend's clock. */
  lastServerVerifiedAt: number
  /** By this device's clock. */
  verifiedLocalAt: number
  /** The latest time on this device's clock since then. If the clock shows less, it was turned back. */
  lastObservedAt: number
  /** Positive when the backend's clock is ahead. */
  serverTimeOffsetMs: number
}

export type PosRuntimeMode = 'online-verified' | 'offline-full' | 'offline-restricted' | 'offline-blocked'

export type PosResumeAction = 'full-recovery' | 'pin-lock' | 'instant-resume'

export type PosRuntimeReason =
  | 'online'
  | 'hard-recovery'
  | 'clock-rollback'
  | 'missing-verification'
  | 'within-offline-window'
  | 'restricted-offline-window'
  | 'offline-window-expired'
  | 'idle-lock'

export interface PosRuntimeDecision {
  mode: PosRuntimeMode
  resumeAction: PosResumeAction
  /** Since the last server verification; null when there is none. */
  verificationAgeMs: number | null
  reason: PosRuntimeReason
}

export type PosPolicyAction =
  | 'cached.read'
  | 'pending.sync'
  | 'sale.cash'
  | 'sale.card.online'
  | 'sale.card.offline'
  | 'refund'
  | 'location.switch'
