import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { evaluatePosRuntimePolicy, UNRESTRICTED_DECISION } from '@/services/domain/pos-policy/evaluate'
import { persistTicketActionPolicyCache } from '@/services/domain/ticket-service/action-policy'
import { appEvents } from '@/services/platform/events'
import { getLastPosInteractionAt } from '@/services/platform/pos-activity'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useRecoveryStore } from '@/store/useRecoveryStore'
import { useTeamStore } from '@/store/useTeamStore'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import type { PosRuntimeDecision, PosServerVerification } from '@/types/pos-policy'
import type { AppInitState } from '@/types/startup'

import {
  fetchLocationPosPolicy,
  fetchPosServerTime,
  loadPersistedPosPolicy,
  loadPosServerVerification,
  markPosServerVerified,
} from './index'

/** The register as it stands when its policy is checked. */
export interface PosPolicyScene {
  /** Null while nobody is signed in. */
  userId: string | null
  isOnline: boolean
  initState: AppInitState
}

// Before a load

interface Preparation {
  userId: string | null
  /** By default the current location. */
  locationId?: string | null
}

const storeTicketPolicy = (locationId: string) =>
  persistTicketActionPolicyCache({ locationId, ...useTicketActionPolicyStore.getState().policy })

/**
 * Puts the location's policies in place as this device knows them. A register that opens from its cache does not wait
 * for the backend: the verification at "ready" brings the current one. Never throws.
 */
export async function preparePosPolicy({ userId, ...place }: Preparation): Promise<void> {
  const locationId = place.locationId ?? getCurrentLocationId()
  if (!userId || !locationId) return
  try {
    const [policy, verification] = await Promise.all([
      loadPersistedPosPolicy(userId, locationId),
      loadPosServerVerification(userId, locationId),
      useTicketActionPolicyStore.getState().hydrate(locationId),
    ])
    usePosRuntimePolicyStore.getState().setPolicyContext(policy, verification)
    await storeTicketPolicy(locationId)
  } catch (error) {
    console.warn('[AppInitializer] Policy preparation failed; continuing startup:', error)
  }
}

/** Reads the policies anew during a load. If that fails, those on this device stay in force. Never throws. */
export async function renewPosPolicy(userId: string, locationId: string): Promise<void> {
  try {
    const [fetched] = await Promise.all([
      fetchLocationPosPolicy(userId, locationId).catch((error) =>
        console.warn('[AppInitializer] Using persisted POS policy:', error),
      ),
      useTicketActionPolicyStore.getState().refresh(locationId),
    ])
    // The load may have failed meanwhile, and the register gone back to where it was.
    if (locationId !== getCurrentLocationId()) return
    const { setPolicyContext, policy, verification } = usePosRuntimePolicyStore.getState()
    setPolicyContext(fetched ?? policy, verification)
    await storeTicketPolicy(locationId)
  } catch (error) {
    console.warn('[AppInitializer] The policies could not be renewed; continuing startup:', error)
  }
}

// Decisions

/** The first offline decision after a start asks for a full recovery: restarting the app must not skip it. */
let isProcessRestartPending = true

/** By this device's clock, in epoch ms. What an earlier version of the app has stored has only the backend's time. */
const verifiedAt = (verification: PosServerVerification | null): number | null =>
  verification &&
  (verification.verifiedLocalAt ?? verification.lastServerVerifiedAt - verification.serverTimeOffsetMs)

interface EvaluationOptions {
  inactivityMs?: number
  /** The first evaluation since the process started. */
  processRestart?: boolean
}

/** Decides anew what this register may do. */
export function runPosPolicyEvaluation(
  { userId, isOnline, initState }: PosPolicyScene,
  { inactivityMs = Date.now() - getLastPosInteractionAt(), processRestart = false }: EvaluationOptions = {},
): PosRuntimeDecision {
  const { policy, verification, setDecision } = usePosRuntimePolicyStore.getState()
  const { currentTeamMember, currentSession } = useTeamStore.getState()
  const locationId = getCurrentLocationId()
  const decision = evaluatePosRuntimePolicy({
    policy,
    now: Date.now(),
    online: isOnline,
    lastServerVerifiedAt: verifiedAt(verification),
    lastObservedAt: verification?.lastObservedAt,
    inactivityMs,
    operatorActive: Boolean(currentTeamMember && currentSession),
    processRestart,
    identityChanged: verification !== null && verification.userId !== userId,
    locationChanged: verification !== null && verification.locationId !== locationId,
    sessionValid: userId !== null,
    cacheSafe:
      (initState === 'ready' || initState === 'loading-data') &&
      (!policy.enabled || verification?.policyVersion === policy.version),
  })
  setDecision(decision)
  appEvents.emit('pos_runtime_policy_decided', {
    ...decision,
    userId,
    locationId,
    policyVersion: policy.version,
    timestamp: Date.now(),
  })
  return decision
}

/** Renews the location's policy and counts its offline hours from now. Null when there is nothing to verify. */
export async function runServerVerification({
  userId,
  isOnline,
}: Pick<PosPolicyScene, 'userId' | 'isOnline'>): Promise<PosServerVerification | null> {
  const locationId = getCurrentLocationId()
  if (!isOnline || !userId || !locationId) return null
  const policy = await fetchLocationPosPolicy(userId, locationId)
  const verification = policy.enabled
    ? await markPosServerVerified({ userId, locationId, policy, serverNow: await fetchPosServerTime() })
    : null
  // After a sign-out or at another location, this is no longer the policy in force.
  if (locationId !== getCurrentLocationId()) return null

  const store = usePosRuntimePolicyStore.getState()
  store.setPolicyContext(policy, verification ?? store.verification)
  store.setDecision(
    verification
      ? { mode: 'online-verified', resumeAction: 'instant-resume', verificationAgeMs: 0, reason: 'online' }
      : UNRESTRICTED_DECISION,
  )
  isProcessRestartPending = false
  if (verification) {
    const { version: policyVersion } = policy
    appEvents.emit('pos_server_verification_complete', {
      success: true,
      userId,
      locationId,
      policyVersion,
      timestamp: Date.now(),
    })
  }
  return verification
}

const RENEW_AFTER_MS = 3_600_000

/**
 * For a register that stays open and online for days: without a new verification, it would refuse every sale once its
 * network fails. A blocked register has retries of its own. A failure restricts nothing. Never throws.
 */
export async function renewServerVerification(scene: PosPolicyScene): Promise<void> {
  const { decision, verification } = usePosRuntimePolicyStore.getState()
  const age = Date.now() - (verifiedAt(verification) ?? 0)
  if (decision.mode !== 'online-verified' || Math.abs(age) < RENEW_AFTER_MS) return
  await runServerVerification(scene).catch((error: unknown) =>
    console.warn('[AppInitializer] Server verification renewal failed:', error),
  )
}

/** For a load that has just ended. "Degraded" opened from old data because the backend did not answer in time. */
export async function decidePosPolicyAtReady(scene: PosPolicyScene, isDegraded: boolean): Promise<void> {
  if (!scene.isOnline) {
    runPosPolicyEvaluation(scene, { processRestart: isProcessRestartPending })
    isProcessRestartPending = false
    return
  }
  const { policy, verification, setDecision } = usePosRuntimePolicyStore.getState()
  if (isDegraded) {
    if (!policy.enabled) return setDecision(UNRESTRICTED_DECISION)
    const lastVerifiedAt = verifiedAt(verification)
    setDecision({
      mode: 'offline-restricted',
      resumeAction: 'instant-resume',
      verificationAgeMs: lastVerifiedAt === null ? null : Math.max(0, Date.now() - lastVerifiedAt),
      reason: 'restricted-offline-window',
    })
    return
  }
  runPosPolicyEvaluation(scene)
  try {
    const isVerified = (await runServerVerification(scene)) !== null
    if (isVerified || !usePosRuntimePolicyStore.getState().policy.enabled) {
      useRecoveryStore.getState().clearDegradedMode()
    }
  } catch (error) {
    console.warn('[AppInitializer] Server verification record failed:', error)
  }
}
