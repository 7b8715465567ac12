import { backendNow } from '@/services/platform/backend-clock'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { randomUUID } from '@/services/platform/device/random'
import { DEFAULT_KITCHEN_PROFILE_ID } from '@/store/printer-profiles/defaults'
import { usePrinterProfilesStore, whenPrinterProfilesLoaded } from '@/store/usePrinterProfilesStore'
import { type PrintJob, usePrintJobsStore } from '@/store/usePrintJobsStore'
import { messageOf } from '@/utils/errors'
import { createSingleFlight } from '@/utils/single-flight'
import { withTimeLimit } from '@/utils/time'

import { patience } from '../bridge/patience'
import { isUnclear, PrinterError, PrintWithdrawn } from '../bridge/printer-error'
import { deliver } from '../delivery'
import { queueOf } from '../delivery/queue'
import { forgetHabits } from '../delivery/transports'
import { requirePrinterOf } from '../print-routing'
import type { SavedPrinter } from '../types'
import { findChange } from './changed-ticket'
import { markSlips, POSSIBLE_COPY } from './copy-mark'
import { endJobs, insertJobs, markJobSent, readJobs, takeJobsOf } from './table'

// Kitchen tickets that wait on this device until they are on paper. They print even if the device cannot store them.

export type NewPrintJob = Omit<
  PrintJob,
  'id' | 'isSent' | 'createdAt' | 'reason' | 'hasWaited' | 'doubtfulPrinterId' | 'fewer'
> &
  Partial<Pick<PrintJob, 'isSent' | 'createdAt'>>
export type JobOutcome = { status: 'printed' } | { status: 'waiting'; reason: string }

const listJobs = () => usePrintJobsStore.getState().jobs
const isWaiting = (job: PrintJob) => listJobs().some(({ id }) => id === job.id)
const changeJobs = (change: (jobs: PrintJob[]) => PrintJob[]) =>
  usePrintJobsStore.setState(({ jobs }) => ({ jobs: change(jobs) }))
const changeJob = (id: string, changes: Partial<PrintJob>) =>
  changeJobs((jobs) => jobs.map((job) => (job.id === id ? { ...job, ...changes } : job)))

const logUnsaved = (error: unknown) =>
  console.error('[PrintJobs] The device could not write down a kitchen ticket:', error)

/** Callers that wait to hear what became of their job, by its id. */
const listeners = new Map<string, (outcome: JobOutcome) => void>()

function tell(id: string, outcome: JobOutcome) {
  listeners.get(id)?.(outcome)
  listeners.delete(id)
}

// Loading

let isLoaded = false
const loading = createSingleFlight<void>()

/** Jobs that an earlier run of the app has left come first. */
const load = () =>
  loading.run(async () => {
    if (isLoaded) return
    const earlier = await readJobs().catch((error) => {
      logUnsaved(error)
      return []
    })
    changeJobs((jobs) => [...earlier.map((job) => ({ ...job, hasWaited: true })), ...jobs])
    isLoaded = true
  })

/** The account whose tickets are printed. It stays after a sign-out, for what is ordered just then. */
let account: string | null = null

/** At a sign-in: brings back the tickets of that account, and sets aside those of another until it signs in again. */
export async function changePrintingAccount(userId: string): Promise<void> {
  try {
    await load()
    const isSame = account === userId
    account = userId
    const own = await takeJobsOf(userId)
    const foreign = listJobs().filter((job) => !isSame && !own.some(({ id }) => id === job.id))
    const back = own.filter((job) => !isWaiting(job)).map((job) => ({ ...job, hasWaited: true }))
    changeJobs((jobs) => [...back, ...jobs.filter((job) => !foreign.includes(job))])
    for (const { id } of foreign) tell(id, { status: 'waiting', reason: 'Signed out' })
    if (back.length > 0) void printWaitingJobs()
  } catch (error) {
    logUnsaved(error)
  }
}

// Printing

const busyPrinters = new Set<string>()
/** Printers that got a new job while they were printing. */
const printersWithNewJobs = new Set<string>()
/**
 * How many tickets in a row a printer has taken without saying that it printed them. Some never say so: the kitchen
 * would get copies of one ticket for ever, and none of the next.
 */
const doubts = new Map<string, number>()
const MOST_DOUBTS = 3
const retries = new Map<string, { timer: ReturnType<typeof setTimeout>; wait: number }>()

/**
 * Null while the profile has no printer: the job waits for one. The default profile prints for one that is deleted or
 * switched off, as it does for new tickets.
 */
async function findPrinterFor(profileId: string): Promise<SavedPrinter | null> {
  await whenPrinterProfilesLoaded()
  const { profiles } = usePrinterProfilesStore.getState()
  const isInUse = profiles.some(({ id, enabled }) => id === profileId && enabled)
  return requirePrinterOf(isInUse ? profileId : DEFAULT_KITCHEN_PROFILE_ID).catch(() => null)
}

async function findPrinters(): Promise<Map<string, SavedPrinter | null>> {
  const printers = new Map<string, SavedPrinter | null>()
  for (const { profileId } of listJobs()) {
    if (!printers.has(profileId)) printers.set(profileId, await findPrinterFor(profileId))
  }
  return printers
}

function setAside(ids: string[], reason: string) {
  changeJobs((jobs) => jobs.map((job) => (ids.includes(job.id) ? { ...job, reason, hasWaited: true } : job)))
  for (const id of ids) tell(id, { status: 'waiting', reason })
}

/** At first soon, then more and more rarely. */
function retryLater(key: string) {
  const before = retries.get(key)
  clearTimeout(before?.timer)
  const wait = Math.min(before ? before.wait * 2 : patience.retry, patience.longestRetry)
  retries.set(key, { timer: setTimeout(printWaitingJobs, wait), wait })
}

/** False when the job was dropped, or its ticket was voided or changed since. */
async function isStillRight(job: PrintJob): Promise<boolean> {
  const change = job.hasWaited ? await findChange(job) : []
  if (change === 'voided') await dropPrintJobs([job.id])
  else if (change.join() !== (job.fewer ?? []).join()) {
    changeJob(job.id, { fewer: change })
    return false
  }
  return isWaiting(job)
}

/** After so long, guests have asked and somebody may have told the cook: the slip says that it is late. */
const LATE_MINUTES = 10

function textOf({ text, isSent, createdAt, fewer = [] }: PrintJob): string {
  const minutes = Math.floor((+backendNow() - Date.parse(createdAt)) / 60_000)
  const marks = [
    ...(isSent ? [POSSIBLE_COPY] : []),
    ...(minutes >= LATE_MINUTES ? [`late by ${minutes} minutes`] : []),
    // The dishes may only have moved to another ticket.
    ...(fewer.length > 0 ? ['changed since, please ask:', ...fewer] : []),
  ]
  return marks.length > 0 ? markSlips(text, marks) : text
}

async function printJob(job: PrintJob, printer: SavedPrinter, onTrouble: (error: unknown) => void) {
  await queueOf(printer.id).runWhenFree((queue) =>
    deliver(printer, textOf(job), undefined, {
      async onSending() {
        if (!(await isStillRight(job))) throw new PrintWithdrawn()
        changeJob(job.id, { isSent: true })
        // The kitchen does not wait while the database is busy with something else.
        await withTimeLimit(markJobSent(job.id), patience.end * 2, () => undefined).catch(logUnsaved)
      },
      onTrouble(error) {
        queue.onTrouble?.(error)
        onTrouble(error)
      },
      // The printer has the ticket, and prints it as soon as it has paper.
      holdFor: Infinity,
      // The job is tried again by itself.
      tries: 1,
    }),
  )
  // It was dropped while it printed.
  if (!isWaiting(job)) return
  changeJobs((jobs) => jobs.filter(({ id }) => id !== job.id))
  tell(job.id, { status: 'printed' })
  await endJobs([job.id], job.lines ?? []).catch(logUnsaved)
}

/** The oldest first, until one does not print. */
async function workOn(printer: SavedPrinter): Promise<void> {
  const findOwn = async () => {
    const printers = await findPrinters()
    return listJobs().filter(
      ({ profileId, doubtfulPrinterId }) =>
        printers.get(profileId)?.id === printer.id && doubtfulPrinterId !== printer.id,
    )
  }
  const setOwnAside = async (error: unknown) => {
    const why = error instanceof PrinterError ? `${printer.name} ${error.message}` : messageOf(error)
    setAside(
      (await findOwn()).map(({ id }) => id),
      why,
    )
  }
  for (let [job] = await findOwn(); job; [job] = await findOwn()) {
    try {
      await printJob(job, printer, (error) => void setOwnAside(error))
      clearTimeout(retries.get(printer.id)?.timer)
      retries.delete(printer.id)
      doubts.delete(printer.id)
      // The printer works. It may have been silent because another register printed there: try these once more.
      if (listJobs().some(({ doubtfulPrinterId }) => doubtfulPrinterId === printer.id)) {
        changeJobs((jobs) =>
          jobs.map((one) =>
            one.doubtfulPrinterId === printer.id ? { ...one, doubtfulPrinterId: undefined } : one,
          ),
        )
        doubts.set(printer.id, MOST_DOUBTS - 1)
      }
      const rest = new Set((await findOwn()).map(({ id }) => id))
      changeJobs((jobs) => jobs.map((one) => (rest.has(one.id) ? { ...one, reason: undefined } : one)))
    } catch (error) {
      if (error instanceof PrintWithdrawn || !isWaiting(job)) continue
      console.warn(`[PrintJobs] "${job.title}" did not print:`, error)
      if (isUnclear(error)) {
        const count = (doubts.get(printer.id) ?? 0) + 1
        doubts.set(printer.id, count)
        if (count >= MOST_DOUBTS) {
          changeJob(job.id, { doubtfulPrinterId: printer.id })
          setAside([job.id], `${printer.name} does not say whether it has printed: look there`)
          continue
        }
      }
      await setOwnAside(error)
      // Two printers are out of paper: if new jobs were tried at once, each failure would start the other printer again,
      // for ever. So new jobs wait for the retry too.
      printersWithNewJobs.delete(printer.id)
      return retryLater(printer.id)
    }
  }
}

const NO_PRINTER = 'No printer is assigned'

/** Prints the waiting jobs, on all printers at once. Never fails, and tries again by itself until nothing is left. */
export async function printWaitingJobs(): Promise<void> {
  await load()
  const printers = await findPrinters()
  const homeless = listJobs().filter(({ profileId }) => printers.get(profileId) === null)
  if (homeless.length > 0) {
    setAside(
      homeless.map(({ id }) => id),
      NO_PRINTER,
    )
    retryLater(NO_PRINTER)
  }
  for (const printer of printers.values()) {
    if (!printer) continue
    if (busyPrinters.has(printer.id)) {
      printersWithNewJobs.add(printer.id)
      continue
    }
    busyPrinters.add(printer.id)
    void workOn(printer).finally(() => {
      busyPrinters.delete(printer.id)
      if (printersWithNewJobs.delete(printer.id)) void printWaitingJobs()
    })
  }
}

/**
 * Stores the jobs, in one transaction with what `alsoWrite` writes, and prints them. Each answer comes as soon as its
 * job has printed or has to wait. A job that waits already is not added again.
 */
export async function addPrintJobs(
  requests: NewPrintJob[],
  alsoWrite?: (tx: SqliteConnection) => Promise<void>,
): Promise<Promise<JobOutcome>[]> {
  await load()
  const entries = requests.map((request) => {
    const waiting = listJobs().find((job) => job.signature === request.signature)
    const job: PrintJob = waiting ?? {
      isSent: false,
      createdAt: backendNow().toISOString(),
      ...request,
      id: randomUUID(),
    }
    return { job, isNew: !waiting }
  })
  const added = entries.flatMap(({ job, isNew }) => (isNew ? [job] : []))
  changeJobs((jobs) => [...jobs, ...added])
  const outcomes = entries.map(({ job, isNew }) =>
    !isNew && job.reason
      ? Promise.resolve<JobOutcome>({ status: 'waiting', reason: job.reason })
      : new Promise<JobOutcome>((resolve) => {
          const others = listeners.get(job.id)
          listeners.set(job.id, (outcome) => {
            others?.(outcome)
            resolve(outcome)
          })
        }),
  )
  await insertJobs(added, account, alsoWrite).catch(logUnsaved)
  void printWaitingJobs()
  return outcomes
}

/** Forgets them. What a printer has of them already is printed all the same. */
export async function dropPrintJobs(ids: string[]): Promise<void> {
  const sent = listJobs().filter(({ id, isSent }) => ids.includes(id) && isSent)
  changeJobs((jobs) => jobs.filter(({ id }) => !ids.includes(id)))
  for (const id of ids) tell(id, { status: 'waiting', reason: 'Dropped' })
  await endJobs(
    ids,
    sent.flatMap(({ lines = [] }) => lines),
  ).catch(logUnsaved)
}

/** For somebody who has looked after the printers: tries each as if it were new. */
export async function printNow(): Promise<void> {
  for (const printer of (await findPrinters()).values()) if (printer) forgetHabits(printer.id)
  changeJobs((jobs) => jobs.map((job) => ({ ...job, doubtfulPrinterId: undefined })))
  await printWaitingJobs()
}
