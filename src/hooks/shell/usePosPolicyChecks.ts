import { useEffect, useEffectEvent } from 'react'

import {
  type PosPolicyScene,
  renewServerVerification,
  runPosPolicyEvaluation,
  runServerVerification,
} from '@/services/app/pos-policy-service/checks'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { appEvents, type DeviceEvents, deviceEvents } from '@/services/platform/events'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicy, usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { PosRuntimeMode } from '@/types/pos-policy'

const CHECK_MS = 60_000

/** Keeps what the register may do in step with the time offline and with the location's policy. Mounted once. */
export function usePosPolicyChecks(scene: PosPolicyScene): void {
  const { userId, isOnline, initState } = scene
  const { enabled } = usePosRuntimePolicy()

  const check = useEffectEvent(() => {
    if (isOnline) void renewServerVerification(scene)
    else runPosPolicyEvaluation(scene)
  })
  const isInForce = initState === 'ready' && enabled && userId !== null
  useEffect(() => {
    if (!isInForce) return
    // Online, each load and each reconnect ends with a verification.
    if (!isOnline) check()
    const timer = setInterval(() => check(), CHECK_MS)
    return () => clearInterval(timer)
  }, [isInForce, isOnline])

  const followPolicy = useEffectEvent(async ({ locationId }: DeviceEvents['pos_policy_updated']) => {
    const isHere = locationId === useLocationStore.getState().currentLocation?.id
    if (initState !== 'ready' || !isOnline || !isHere) return
    try {
      await runServerVerification(scene)
    } catch (error) {
      console.warn('[AppInitializer] Policy update verification failed:', error)
      runPosPolicyEvaluation({ ...scene, isOnline: false })
    }
  })
  useEffect(() => deviceEvents.on('pos_policy_updated', (update) => void followPolicy(update)), [])

  const announce = useEffectEvent((previousMode: PosRuntimeMode, mode: PosRuntimeMode) => {
    const locationId = getCurrentLocationId()
    appEvents.emit('pos_offline_stage_changed', {
      previousMode,
      mode,
      userId,
      locationId,
      timestamp: Date.now(),
    })
  })
  useEffect(
    () =>
      usePosRuntimePolicyStore.subscribe(({ decision }, before) => {
        if (decision.mode !== before.decision.mode) announce(before.decision.mode, decision.mode)
      }),
    [],
  )
}
