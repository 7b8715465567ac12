import { createTaskQueue } from '@/services/platform/device/task-queue'
import { createSingleFlight } from '@/utils/single-flight'

/** One run at a time: who asks for the same key shares it, who asks for another waits for it. */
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
