export const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Stops the waiting, not the work: what ends too late still takes effect, only its answer is dropped. After `ms`
 * the outcome is what `onLate` returns or throws.
 */
export function withTimeLimit<Result, Late = never>(
  work: PromiseLike<Result>,
  ms: number,
  onLate: () => Late,
): Promise<Result | Late> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      try {
        resolve(onLate())
      } catch (error) {
        reject(error)
      }
    }, ms)
    work.then(resolve, reject).then(() => clearTimeout(timer))
  })
}

const NEW_DAY_CHECK_MS = 1000

/**
 * Runs it as each new day of this device begins, until the function that it gives is called. Android's timers stand still
 * while a tablet sleeps: one that is set for midnight would come hours late.
 */
export function onEachNewDay(task: () => void): () => void {
  let day = new Date().toDateString()
  const timer = setInterval(() => {
    const today = new Date().toDateString()
    if (today === day) return
    day = today
    task()
  }, NEW_DAY_CHECK_MS)
  return () => clearInterval(timer)
}
