import { createTaskQueue, type TaskQueue } from '@/services/platform/device/task-queue'

/** Jobs join their queues in the order of the calls, however long each takes to find its printer. */
const joining = createTaskQueue()
const queues = new Map<string, TaskQueue>()

function queueOf(printerId: string): TaskQueue {
  const queue = queues.get(printerId) ?? createTaskQueue()
  queues.set(printerId, queue)
  return queue
}

/**
 * One job at a time on each printer. A silent printer takes 90 s to give up on, so no other waits for it. A job that
 * queued another for its own printer would wait for itself.
 */
export async function runSerial<Printer extends { id: string }, Result>(
  findPrinter: () => Printer | Promise<Printer>,
  job: (printer: Printer) => Promise<Result>,
): Promise<Result> {
  try {
    const { printing } = await joining(async () => {
      const printer = await findPrinter()
      return { printing: queueOf(printer.id)(() => job(printer)) }
    })
    return await printing
  } catch (error) {
    console.error('[ThermalPrinter] Print failed:', error)
    throw error
  }
}
