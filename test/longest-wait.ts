/**
 * The longest time, in milliseconds, that the work has waited for something that did not come. It goes by the work's
 * own timers, so a busy machine does not make it longer.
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
