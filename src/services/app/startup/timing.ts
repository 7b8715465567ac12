import { recordPerformanceMetric } from '@/services/platform/performance-spans'

/** Logs each step of a start with the time since the same step before it, if any, and since the start. */
export function createTimingMarks() {
  const createdAt = Date.now()
  let startedAt = createdAt
  let hasBeenReady = false
  const last = new Map<string, number>()

  function mark(step: string): void {
    const now = Date.now()
    console.log(
      `[StartupTiming] ${step}: +${now - (last.get(step) ?? startedAt)}ms, total=${now - startedAt}ms`,
    )
    last.set(step, now)
  }

  return {
    restart() {
      startedAt = Date.now()
      last.clear()
    },
    mark,
    /** Only the first time is that of a start: later loads find the app open. */
    markReady(scene: { userId: string | null; locationId: string | null }) {
      mark('appReady')
      if (!hasBeenReady) recordPerformanceMetric('app.ready', createdAt, scene)
      hasBeenReady = true
    },
  }
}
