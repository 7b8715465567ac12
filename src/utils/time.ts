export const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Ends the waiting, not the work. After `ms` the result is what `onLate` returns or throws, although the work may
 * still take effect.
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
 * Runs the task at the start of each new day, by the clock of `readNow`. It looks regularly, because a timer set for
 * midnight would be hours late on a sleeping Android tablet. Returns the function that stops it.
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
