export type ResumeRecoveryTier = 'blocking-recovery' | 'pin-lock' | 'light-refresh'

export type RefreshPlanSource = 'startup-swr' | 'resume' | 'reconnect'

/** The fields of every recovery event and of the result. */
export interface RecoveryFields {
  recoveryId: string
  userId: string
  backgroundDurationMs: number
  online: boolean
  scope: 'full'
}

export interface RecoveryOutcome {
  /** "offline-cache" uses this device's data, "auth-recovery" signs in again, the last one asks the backend. */
  mode: 'offline-cache' | 'auth-recovery' | 'unified-initialization'
  /** How many milliseconds each phase took. `preparation` is the whole run. */
  phaseTimings: { network: number; auth?: number; preparation?: number }
  error?: string
}

export interface AppRecoveryResult extends RecoveryFields, RecoveryOutcome {
  /** False only when the session is lost. */
  success: boolean
  requiresBlockingReload: true
}
