import { startOfTomorrow } from 'date-fns/startOfTomorrow'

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

/** Runs it as each new day of this device begins, until the function that it gives is called. */
export function onEachNewDay(task: () => void): () => void {
  const wait = () => setTimeout(begin, startOfTomorrow().getTime() - Date.now())
  let timer = wait()
  function begin() {
    timer = wait()
    task()
  }
  return () => clearTimeout(timer)
}
