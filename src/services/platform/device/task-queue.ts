export type TaskQueue = <T>(task: () => Promise<T>) => Promise<T>

/** Runs tasks one at a time, in their order. A failed task does not stop the next. */
export function createTaskQueue(): TaskQueue {
  let tail: Promise<unknown> = Promise.resolve()
  return (task) => {
    const result = tail.then(task)
    tail = result.catch(() => undefined)
    return result
  }
}
