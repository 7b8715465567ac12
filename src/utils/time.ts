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
 * Runs it as each new day begins by that clock, until the function that it gives is called. Android's timers stand still
 * while a tablet sleeps: one that is set for midnight would come hours late.
 */
export function onEachNewDay(task: () => void, readNow = () => new Date()): () => void {
  let day = readNow().toDateString()
  const timer = setInterval(() => {
    const today = readNow().toDateString()
    if (today === day) return
    day = today
    task()
  }, NEW_DAY_CHECK_MS)
  return () => clearInterval(timer)
}
