/**
 * For how long the work has waited at one time for something that did not come, in milliseconds by its own timers: a busy
 * machine makes that no longer.
 */
export async function longestWaitOf(work: () => Promise<unknown>): Promise<number> {
  let longest = 0
  const start = globalThis.setTimeout
  const timers = jest.spyOn(globalThis, 'setTimeout').mockImplementation(((task: () => void, ms = 0) =>
    start(() => {
      longest = Math.max(longest, ms)
      task()
    }, ms)) as typeof start)
  try {
    await work()
  } finally {
    timers.mockRestore()
  }
  return longest
}
