import { useRecoveryStore } from '@/store/useRecoveryStore'
import type { RefreshPlanSource } from '@/types/recovery'

import { refreshData, verifyPolicy } from './refresh'

// Each returns the function that stops it. An answer that comes after that changes nothing.

const RETRY_MS = 30_000

type Attempt = (hasEnded: () => boolean) => Promise<void>

/** Tries at once and then every 30 seconds, but only one attempt at a time. */
function keepTrying(failure: string, attempt: Attempt): () => void {
  let hasEnded = false
  let isRunning = false
  async function tryOnce() {
    if (isRunning) return
    isRunning = true
    await attempt(() => hasEnded).catch((error) => console.warn(failure, error))
    isRunning = false
  }
  void tryOnce()
  const timer = setInterval(() => void tryOnce(), RETRY_MS)
  return () => {
    hasEnded = true
    clearInterval(timer)
  }
}

/** For a register that opened from old data because the backend did not answer in time. */
export const retryWhileDegraded = (userId: string) =>
  keepTrying('[AppInitializer] Background degraded recovery failed:', async (hasEnded) => {
    const { setRetrying, clearDegradedMode } = useRecoveryStore.getState()
    setRetrying(true)
    try {
      const isVerified = (await refreshData('resume', userId)) && !hasEnded() && (await verifyPolicy(userId))
      if (isVerified && !hasEnded()) clearDegradedMode()
    } finally {
      if (!hasEnded()) setRetrying(false)
    }
  })

/** For a register that its policy blocks although it is online: perhaps only an answer was lost. */
export const retryWhileUnverified = (userId: string) =>
  keepTrying('[AppInitializer] Server verification failed:', async () => void (await verifyPolicy(userId)))

/** Reads what a load from the cache has not brought up to date. */
export function refreshAfterLoad(userId: string, source: RefreshPlanSource): () => void {
  let hasEnded = false
  async function refresh() {
    const startedAt = Date.now()
    const success = await refreshData(source, userId)
    if (hasEnded) return
    console.log(`[StartupTiming] onlineRefreshMs=${Date.now() - startedAt}`, { source, success })
    if (success) await verifyPolicy(userId)
  }
  refresh().catch((error) => {
    if (!hasEnded) console.warn('[AppInitializer] Startup background refresh failed:', error)
  })
  return () => void (hasEnded = true)
}
