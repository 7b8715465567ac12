import type { LocationPosPolicy, PosRuntimeDecision, PosServerVerification } from '@/types/pos-policy'
import type { ResumeRecoveryTier } from '@/types/recovery'

/** From this time away, everything is loaded again. */
export const LONG_BACKGROUND_RECOVERY_MS = 900_000
/** After this, such a load gives way to the data on the device. */
export const BLOCKING_RECOVERY_TIMEOUT_MS = 45_000

interface Return {
  backgroundDurationMs: number
  resumeAction: PosRuntimeDecision['resumeAction']
  hardRecoveryRequired?: boolean
}

/** How heavy a return to the foreground must be. */
export function selectResumeRecoveryTier({
  backgroundDurationMs,
  resumeAction,
  hardRecoveryRequired = false,
}: Return): ResumeRecoveryTier {
  if (hardRecoveryRequired || backgroundDurationMs >= LONG_BACKGROUND_RECOVERY_MS) return 'blocking-recovery'
  return resumeAction === 'pin-lock' ? 'pin-lock' : 'light-refresh'
}

interface Standing {
  userId: string | null
  locationId: string | null
  policy: Pick<LocationPosPolicy, 'enabled' | 'version'>
  verification: Pick<PosServerVerification, 'userId' | 'locationId' | 'policyVersion'> | null
}

/** Whether the last verification was for another user, location or policy than the register now has. */
export const isHardRecoveryRequired = ({ userId, locationId, policy, verification }: Standing): boolean =>
  !userId ||
  (verification !== null &&
    (verification.userId !== userId ||
      verification.locationId !== locationId ||
      (policy.enabled && verification.policyVersion !== policy.version)))
