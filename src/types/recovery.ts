export type ResumeRecoveryTier = 'blocking-recovery' | 'pin-lock' | 'light-refresh'

export type RefreshPlanSource = 'startup-swr' | 'resume' | 'reconnect'

/** What every event of a recovery, and its result, tell. */
export interface RecoveryFields {
  recoveryId: string
  userId: string
  backgroundDurationMs: number
  online: boolean
  scope: 'full'
}

export interface RecoveryOutcome {
  /** Go on from this device's data; sign in again; go on with the backend. */
  mode: 'offline-cache' | 'auth-recovery' | 'unified-initialization'
  /** Milliseconds of the phases that ran. `preparation` is the whole run. */
  phaseTimings: { network: number; auth?: number; preparation?: number }
  error?: string
}

export interface AppRecoveryResult extends RecoveryFields, RecoveryOutcome {
  /** False only when the session is lost. */
  success: boolean
  requiresBlockingReload: true
}
