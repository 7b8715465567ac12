/** Logs how long the steps of a start take: each since it was last taken, or since the start, and in total. */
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
