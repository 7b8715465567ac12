import { updatePosPolicyLastObservedAt } from '@/services/app/pos-policy-service'
import { runPosPolicyEvaluation } from '@/services/app/pos-policy-service/checks'
import type { StartupMachine } from '@/services/app/startup/machine'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useRecoveryStore } from '@/store/useRecoveryStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { AppRecoveryResult, RefreshPlanSource } from '@/types/recovery'

import { refreshData, verifyPolicy } from './refresh'
import { isHardRecoveryRequired, selectResumeRecoveryTier } from './tiers'

// What the register does when it is back: in the foreground, or on the network

/** Null while nobody is signed in. */
type Recover = () => Promise<AppRecoveryResult | null>

interface Resume {
  backgroundDurationMs: number
  recover: Recover
  signOut: () => Promise<unknown>
}

const evaluateAsOffline = (machine: StartupMachine) =>
  void runPosPolicyEvaluation({ ...machine.getScene(), isOnline: false })

async function refreshAndVerify(machine: StartupMachine, source: RefreshPlanSource, userId: string) {
  if (!(await refreshData(source, userId)) || machine.getScene().userId !== userId) return
  if (await verifyPolicy(userId)) useRecoveryStore.getState().clearDegradedMode()
  else evaluateAsOffline(machine)
}

/** Notes the current time, so that a clock which is turned back later is noticed. */
async function noteTimeSeen(): Promise<void> {
  const { verification } = usePosRuntimePolicyStore.getState()
  if (!verification) return
  const seen = await updatePosPolicyLastObservedAt(verification)
  const store = usePosRuntimePolicyStore.getState()
  if (store.verification === verification) store.setPolicyContext(store.policy, seen)
}

/** Brings everything up to date while the register stays in use. */
async function runLightResume(machine: StartupMachine, { recover, signOut }: Resume): Promise<void> {
  try {
    const recovery = await recover()
    if (!recovery) return
    if (recovery.mode === 'auth-recovery') await signOut()
    else if (await mayBeOnline()) await refreshAndVerify(machine, 'resume', recovery.userId)
    else await noteTimeSeen()
  } catch (error) {
    console.warn('[AppInitializer] Lightweight resume failed:', error)
    evaluateAsOffline(machine)
  }
}

/** The lock and the cover come at once, before any touch; the rest follows. Never rejects. */
export async function resumeFromBackground(machine: StartupMachine, resume: Resume): Promise<void> {
  const { backgroundDurationMs, recover } = resume
  const scene = machine.getScene()
  const { resumeAction } = runPosPolicyEvaluation(scene)
  const { policy, verification, lockTerminal } = usePosRuntimePolicyStore.getState()
  const place = { userId: scene.userId, locationId: getCurrentLocationId() ?? null }
  const hardRecoveryRequired = isHardRecoveryRequired({ ...place, policy, verification })
  const tier = selectResumeRecoveryTier({ backgroundDurationMs, resumeAction, hardRecoveryRequired })
  appEvents.emit('app_resume_recovery_tier_selected', {
    ...place,
    tier,
    backgroundDurationMs,
    resumeAction,
    timestamp: Date.now(),
  })

  if (tier === 'blocking-recovery') return machine.requestResumeLoad(recover)
  if (tier === 'pin-lock') {
    useTeamStore.getState().setTeamPinValidated(false)
    lockTerminal('resume')
  }
  machine.replayQueuedResume()
  await runLightResume(machine, resume)
}

/** Signs nobody out: a cashier may be in the middle of a sale. Never rejects. */
export async function resumeAfterReconnect(machine: StartupMachine, recover: Recover): Promise<void> {
  try {
    const recovery = await recover()
    if (recovery?.success) await refreshAndVerify(machine, 'reconnect', recovery.userId)
  } catch (error) {
    console.warn('[AppInitializer] Reconnect refresh plan failed:', error)
  }
}
