/** Logs each step of a start with the time since the same step before it, if any, and since the start. */
export function createTimingMarks() {
  let startedAt = Date.now()
  const last = new Map<string, number>()
  return {
    restart() {
      startedAt = Date.now()
      last.clear()
    },
    mark(step: string) {
      const now = Date.now()
      console.log(
        `[StartupTiming] ${step}: +${now - (last.get(step) ?? startedAt)}ms, total=${now - startedAt}ms`,
      )
      last.set(step, now)
    },
  }
}
