import { createTaskQueue } from '@/services/platform/device/task-queue'

import type { PrintHooks } from '../bridge/conversation'
import { isUnclear, PrinterError } from '../bridge/printer-error'

/** Jobs join their queues in the order of the calls, however long each takes to find its printer. */
const joining = createTaskQueue()

type Learn = (error: unknown) => void

function createLine() {
  const printing = createTaskQueue()
  /** Jobs that somebody waits for at the counter, and that have not begun. */
  const waiting = new Set<Learn>()
  let trouble: PrinterError | null = null

  function tellAll(error: unknown) {
    for (const learn of waiting) learn(error)
    waiting.clear()
  }
  /** The printer holds a text that it cannot finish: nobody can print there until that is over. */
  function stand(error: PrinterError) {
    trouble = error
    tellAll(error)
  }

  /** If the printer is off or out of paper, all who wait for it are told, and need not try it themselves. */
  async function runAlone<Result>(job: (hooks: PrintHooks) => Promise<Result>): Promise<Result> {
    try {
      return await job({ onTrouble: stand })
    } catch (error) {
      if (error instanceof PrinterError && !isUnclear(error)) tellAll(error)
      throw error
    } finally {
      trouble = null
    }
  }

  return {
    /** Waits for its turn however long that takes. */
    keepTurn: <Result>(job: (hooks: PrintHooks) => Promise<Result>) => printing(() => runAlone(job)),

    /** For somebody who waits at the counter: learns at once that the printer is dead. */
    join: <Result>(job: (hooks: PrintHooks) => Promise<Result>) =>
      new Promise<Result>((resolve, reject) => {
        if (trouble) return reject(trouble)
        let hasLearnt = false
        const learn: Learn = (error) => {
          hasLearnt = true
          reject(error)
        }
        waiting.add(learn)
        void printing(async () => {
          waiting.delete(learn)
          if (!hasLearnt) await runAlone(job).then(resolve, reject)
        })
      }),
  }
}

const lines = new Map<string, ReturnType<typeof createLine>>()

/** One job at a time on each printer, and no printer waits for another. */
export function lineOf(printerId: string): ReturnType<typeof createLine> {
  const line = lines.get(printerId) ?? createLine()
  lines.set(printerId, line)
  return line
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
    const { printing } = await joining(async () => {
      const printer = await findPrinter()
      const printing = lineOf(printer.id).join((hooks) => job(printer, hooks))
      return { printing: printing.catch((error) => Promise.reject(named(error, printer))) }
    })
    return await printing
  } catch (error) {
    console.error('[ThermalPrinter] Print failed:', error)
    throw error
  }
}
