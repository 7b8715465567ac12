import { createTaskQueue } from '@/services/platform/device/task-queue'
import { createSingleFlight } from '@/utils/single-flight'

/** One run at a time: a call with the same key shares it, a call with another key waits for it. */
export function createSlot<Result>() {
  const flights = createSingleFlight<Result>()
  const inTurn = createTaskQueue()
  let runs = 0
  return {
    run: (key: string, work: () => Promise<Result>): Promise<Result> =>
      flights.run(() => {
        runs++
        return inTurn(work).finally(() => runs--)
      }, key),
    isTaken: (): boolean => runs > 0,
  }
}
