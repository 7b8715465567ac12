/** While the work for a key runs, further calls for that key share its result. */
export function createSingleFlight<Result>() {
  const running = new Map<string, Promise<Result>>()
  return {
    run(work: () => Promise<Result>, key = ''): Promise<Result> {
      const shared = running.get(key)
      if (shared) return shared
      const started = work().finally(() => running.delete(key))
      running.set(key, started)
      return started
    },
    /** The run under way, if there is one. */
    find: (key = ''): Promise<Result> | undefined => running.get(key),
  }
}
