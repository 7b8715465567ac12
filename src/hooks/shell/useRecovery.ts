import { useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'

import { useAuth } from '@/hooks/useAuth'
import { refreshAfterLoad, retryWhileDegraded, retryWhileUnverified } from '@/services/app/recovery/duties'
import { keepSending } from '@/services/app/recovery/pending-sync'
import { resumeAfterReconnect, resumeFromBackground } from '@/services/app/recovery/resume'
import type { StartupMachine } from '@/services/app/startup/machine'
import { isAppInForeground, onAppStateChange } from '@/services/platform/device/app-state'
import { deviceEvents } from '@/services/platform/events'
import { setQueryCacheFocused } from '@/services/platform/query-client'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useRecoveryStore } from '@/store/useRecoveryStore'

import { useAppResumeRecovery } from './useAppResumeRecovery'
import { useStartupTransition } from './useStartupTransition'

interface Scene {
  userId: string | null
  isOnline: boolean
}

/** Brings the register back after sleep, a lost network or a load from old data. Mounted once. */
export function useRecovery(machine: StartupMachine, scene: Scene): void {
  const { session } = useAuth()
  const recovery = useAppResumeRecovery({ userId: scene.userId, session })
  useResume(machine, recovery)
  useReconnect(machine, recovery)
  useCatchingUp(machine, scene)
}

type Recovery = ReturnType<typeof useAppResumeRecovery>

function useResume(machine: StartupMachine, recovery: Recovery): void {
  const { signOut } = useAuth()
  const leave = useEffectEvent(() => recovery.markBackgrounded())
  const comeBack = useEffectEvent(() =>
    resumeFromBackground(machine, {
      backgroundDurationMs: recovery.getBackgroundDurationMs(),
      recover: recovery.recoverFromBackground,
      signOut,
    }),
  )

  useEffect(() => {
    let wasInForeground = isAppInForeground()
    // An app that was started in the background has not been away.
    let hasLeft = false
    return onAppStateChange((isInForeground) => {
      setQueryCacheFocused(isInForeground)
      if (isInForeground === wasInForeground) return
      wasInForeground = isInForeground
      if (!isInForeground) {
        hasLeft = true
        leave()
      } else if (hasLeft) void comeBack()
    })
  }, [])
}

/** Waits for the cover to go: however often the network returns beneath it, one recovery follows. */
function useReconnect(machine: StartupMachine, recovery: Recovery): void {
  const { loadingScreenActive } = useStartupTransition()
  const { initState, reconnectRecoveryQueued, foregroundResumeQueued } = useStore(machine.state)
  const isDue =
    reconnectRecoveryQueued && !foregroundResumeQueued && initState === 'ready' && !loadingScreenActive

  const reconnect = useEffectEvent(() => {
    if (machine.takeQueuedReconnect()) void resumeAfterReconnect(machine, recovery.recoverAfterReconnect)
  })
  useEffect(() => deviceEvents.on('app_reconnect_recovery_requested', machine.queueReconnect), [machine])
  useEffect(() => {
    if (isDue) reconnect()
  }, [isDue])
}

function useCatchingUp(machine: StartupMachine, { userId, isOnline }: Scene): void {
  const { initState, loadedUserId } = useStore(machine.state)
  const isDegraded = useRecoveryStore((state) => state.degraded)
  const isVerified = usePosRuntimePolicyStore((state) => state.decision.mode === 'online-verified')
  const isReady = initState === 'ready'

  // Goes on beneath the cover of a resume.
  useEffect(() => {
    if (userId && userId === loadedUserId) return keepSending(userId)
  }, [userId, loadedUserId])

  useEffect(() => {
    if (!isReady || !userId) return
    const source = machine.takePendingRefreshPlan()
    if (source) return refreshAfterLoad(userId, source)
  }, [machine, isReady, userId])

  useEffect(() => {
    if (isReady && isOnline && userId && isDegraded) return retryWhileDegraded(userId)
  }, [isReady, isOnline, userId, isDegraded])

  useEffect(() => {
    if (isReady && isOnline && userId && !isDegraded && !isVerified) return retryWhileUnverified(userId)
  }, [isReady, isOnline, userId, isDegraded, isVerified])
}
