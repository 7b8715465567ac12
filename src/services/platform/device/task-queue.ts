export type TaskQueue = <T>(task: () => Promise<T>) => Promise<T>

/** Runs tasks strictly one at a time, in the order handed over. A failed task holds up none behind it. */
export function createTaskQueue(): TaskQueue {
  let tail: Promise<unknown> = Promise.resolve()
  return (task) => {
    const result = tail.then(task)
    tail = result.catch(() => undefined)
    return result
  }
}
