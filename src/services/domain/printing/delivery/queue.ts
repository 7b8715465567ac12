import { createTaskQueue } from '@/services/platform/device/task-queue'

import type { PrintHooks } from '../bridge/conversation'
import { isUnclear, PrinterError } from '../bridge/printer-error'

/** Jobs join their queues in the order of the calls, however long each takes to find its printer. */
const joining = createTaskQueue()

type Refuse = (error: unknown) => void

function createPrinterQueue() {
  const printing = createTaskQueue()
  /** Jobs that somebody waits for at the counter, and that have not begun. */
  const waiting = new Set<Refuse>()
  let trouble: PrinterError | null = null

  function refuseAll(error: unknown) {
    for (const refuse of waiting) refuse(error)
    waiting.clear()
  }
  /** The printer holds a text that it cannot finish: nobody can print there until that is over. */
  function reportStandstill(error: PrinterError) {
    trouble = error
    refuseAll(error)
  }

  /** If the printer is off or out of paper, all who wait for it are told, and need not try it themselves. */
  async function runAlone<Result>(job: (hooks: PrintHooks) => Promise<Result>): Promise<Result> {
    try {
      return await job({ onTrouble: reportStandstill })
    } catch (error) {
      if (error instanceof PrinterError && !isUnclear(error)) refuseAll(error)
      throw error
    } finally {
      trouble = null
    }
  }

  return {
    /** Waits for its turn however long that takes. */
    runWhenFree: <Result>(job: (hooks: PrintHooks) => Promise<Result>) => printing(() => runAlone(job)),

    /** For somebody who waits at the counter: fails at once when the printer is off or out of paper. */
    runForCounter: <Result>(job: (hooks: PrintHooks) => Promise<Result>) =>
      new Promise<Result>((resolve, reject) => {
        if (trouble) return reject(trouble)
        let isRefused = false
        const refuse: Refuse = (error) => {
          isRefused = true
          reject(error)
        }
        waiting.add(refuse)
        void printing(async () => {
          waiting.delete(refuse)
          if (!isRefused) await runAlone(job).then(resolve, reject)
        })
      }),
  }
}

const queues = new Map<string, ReturnType<typeof createPrinterQueue>>()

/** One job at a time on each printer, and no printer waits for another. */
export function queueOf(printerId: string): ReturnType<typeof createPrinterQueue> {
  const queue = queues.get(printerId) ?? createPrinterQueue()
  queues.set(printerId, queue)
  return queue
}

/** With the printer's name, for whoever stands at the counter. */
const named = (error: unknown, { name }: { name?: string }): unknown =>
  error instanceof PrinterError && name
    ? new PrinterError(`${name} ${error.message}.`, error.kind, error.cause)
    : error

/** Call it from no job of the same printer: that would wait for itself. */
export async function runSerial<Printer extends { id: string; name?: string }, Result>(
  findPrinter: () => Printer | Promise<Printer>,
  job: (printer: Printer, hooks: PrintHooks) => Promise<Result>,
): Promise<Result> {
  try {
    // In an object: returned by itself, the print would hold up the jobs for all other printers.
    const { printing } = await joining(async () => {
      const printer = await findPrinter()
      const printing = queueOf(printer.id).runForCounter((hooks) => job(printer, hooks))
      return { printing: printing.catch((error) => Promise.reject(named(error, printer))) }
    })
    return await printing
  } catch (error) {
    console.error('[ThermalPrinter] Print failed:', error)
    throw error
  }
}
