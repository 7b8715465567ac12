import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { useOptimizedDataPreloader } from '@/hooks/shell/useOptimizedDataPreloader'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import type { StartupPreloadResult } from '@/services/app/startup/preload'
import { ensureTeamSessionReady } from '@/services/domain/team-session-readiness'
import { pause } from '@/utils/time'

/** A cover that comes and goes within the blink of an eye looks like a fault. */
const SHORTEST_MS = 200

const TOOK_TOO_LONG = 'Recovery took too long. Check your connection and try again.'

export interface CoveredLoad {
  /** Told once how the load ended. */
  onComplete: (success: boolean, result: StartupPreloadResult) => void
  /** All is loaded: time to mount the register beneath the cover. */
  onReadyForHandoff?: () => void
  /** The load waits for it. */
  userId?: string | null
  locationId?: string | null
  /** Runs before the load and can refuse it. */
  beforeLoad?: () => Promise<{ success?: boolean; error?: string } | null | undefined | void>
  enableClockGate?: boolean
  resetActiveSessionsBeforeClockGate?: boolean
  /** Ends as soon as all is loaded, without waiting for the sale screen. */
  skipPosHandoff?: boolean
  /** Who deals with a failure: the host ("notify"), or the person before the cover ("retry"). */
  failureMode?: 'notify' | 'retry'
  /** For the whole load. */
  timeoutMs?: number
  /** Asked when the time is up: whether the register may open from the data it has. */
  canUseCachedFallback?: () => Promise<boolean>
}

type Load = () => Promise<StartupPreloadResult>

function toFailure(reason: unknown): StartupPreloadResult {
  console.error('[LoadingScreen] Load failed:', reason)
  return { success: false, error: (reason as Partial<Error>).message }
}

/** Runs a load while its cover is on the screen. */
export function useCoveredLoad({
  onComplete,
  onReadyForHandoff,
  userId,
  locationId,
  beforeLoad,
  enableClockGate = true,
  resetActiveSessionsBeforeClockGate: resetActiveSessions = false,
  skipPosHandoff = false,
  failureMode = 'notify',
  timeoutMs,
  canUseCachedFallback,
}: CoveredLoad) {
  const { setLoadingScreenActive, beginPosHandoff } = useStartupTransition()
  const preloader = useOptimizedDataPreloader(userId, locationId)
  const [error, setError] = useState('')
  /** The attempt whose outcome counts. A later one, the end of its time or of the cover takes its place. */
  const attempt = useRef(0)

  const finish = (result: StartupPreloadResult) => {
    attempt.current++
    onComplete(result.success, result)
    // Prices may have changed since the data was saved.
    if (result.hydratedFromCache) void preloader.preloadDataWithRefresh()
  }

  /** The load has looked for who is at work already, unless everybody is to be clocked out first. */
  const checkClockGate = async ({ teamGate }: StartupPreloadResult) => {
    if (teamGate && !resetActiveSessions) return
    try {
      await ensureTeamSessionReady({ locationId, resetActiveSessions })
    } catch (reason) {
      console.warn('[LoadingScreen] Team gating check failed, preserving current gate state:', reason)
    }
  }

  const giveUpWaiting = async () => {
    const mine = ++attempt.current
    const isUsable = await canUseCachedFallback?.().catch((reason) => {
      console.warn('[LoadingScreen] The cached data cannot be checked:', reason)
      return false
    })
    if (mine !== attempt.current) return
    if (!isUsable) return setError(TOOK_TOO_LONG)
    finish({ success: true, hydratedFromCache: true, degraded: true, recoveryError: TOOK_TOO_LONG })
  }

  const prepareAndLoad = async (load: Load, isOver: () => boolean): Promise<StartupPreloadResult> => {
    const prepared = await beforeLoad?.()
    if (prepared?.success === false) {
      return { success: false, error: prepared.error || 'Initialization preparation failed' }
    }
    if (isOver()) return { success: false }
    const result = await load()
    if (result.success && enableClockGate && !isOver()) await checkClockGate(result)
    return result
  }

  const run = async (load: Load, shortestMs = 0) => {
    const mine = ++attempt.current
    const isOver = () => mine !== attempt.current
    const limit = timeoutMs && setTimeout(() => isOver() || void giveUpWaiting(), timeoutMs)
    const [result] = await Promise.all([prepareAndLoad(load, isOver).catch(toFailure), pause(shortestMs)])
    clearTimeout(limit)
    if (isOver()) return
    if (!result.success) {
      const message = result.error || 'Failed to load application data'
      if (failureMode === 'retry') setError(message)
      else finish({ ...result, error: message })
      return
    }
    if (!skipPosHandoff) {
      const handoff = beginPosHandoff()
      onReadyForHandoff?.()
      await handoff
      if (isOver()) return
    }
    finish(result)
  }

  const start = useEffectEvent(() => void run(preloader.preloadData, SHORTEST_MS))
  const hasUser = Boolean(userId)
  useEffect(() => {
    if (hasUser) start()
    else console.log('[LoadingScreen] No userId provided, waiting...')
  }, [hasUser])

  const abandon = useEffectEvent(() => void attempt.current++)
  useEffect(() => {
    setLoadingScreenActive(true)
    return () => {
      abandon()
      setLoadingScreenActive(false)
    }
  }, [setLoadingScreenActive])

  return {
    error,
    step: preloader.progress.step,
    isComplete: preloader.progress.isComplete,
    retry() {
      setError('')
      void run(preloader.retryPreload)
    },
  }
}
