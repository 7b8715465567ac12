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
import { lineOf } from '../delivery/queue'
import { forgetManners } from '../delivery/transports'
import { requirePrinterOf } from '../print-routing'
import type { SavedPrinter } from '../types'
import { findChange } from './changed-ticket'
import { markSlips, POSSIBLE_COPY } from './copy-mark'
import { endJobs, insertJobs, markJobSent, readJobs, takeJobsOf } from './table'

// Kitchen tickets, kept on the device from the request until they are on paper. A device that cannot write them down
// prints them all the same.

export type NewPrintJob = Omit<
  PrintJob,
  'id' | 'isSent' | 'createdAt' | 'reason' | 'hasWaited' | 'heldFrom' | 'fewer'
> &
  Partial<Pick<PrintJob, 'isSent' | 'createdAt'>>
export type JobOutcome = { status: 'printed' } | { status: 'waiting'; reason: string }

const listJobs = () => usePrintJobsStore.getState().jobs
const isKept = (job: PrintJob) => listJobs().some(({ id }) => id === job.id)
const changeJobs = (change: (jobs: PrintJob[]) => PrintJob[]) =>
  usePrintJobsStore.setState(({ jobs }) => ({ jobs: change(jobs) }))
const changeJob = (id: string, changes: Partial<PrintJob>) =>
  changeJobs((jobs) => jobs.map((job) => (job.id === id ? { ...job, ...changes } : job)))

const logUnkept = (error: unknown) =>
  console.error('[PrintJobs] The device could not write down a kitchen ticket:', error)

/** Of those whose callers still want to know. */
const listeners = new Map<string, (outcome: JobOutcome) => void>()

function tell(id: string, outcome: JobOutcome) {
  listeners.get(id)?.(outcome)
  listeners.delete(id)
}

// Loading

let isLoaded = false
const loading = createSingleFlight<void>()

/** What an earlier run of the app has left comes first. */
const load = () =>
  loading.run(async () => {
    if (isLoaded) return
    const left = await readJobs().catch((error) => {
      logUnkept(error)
      return []
    })
    changeJobs((jobs) => [...left.map((job) => ({ ...job, hasWaited: true })), ...jobs])
    isLoaded = true
  })

/** Whose tickets are printed: also what is ordered just after its sign-out. */
let account: string | null = null

/** For the account that signs in: its own are back, and another one's wait for that. */
export async function changePrintingAccount(userId: string): Promise<void> {
  try {
    await load()
    const isSame = account === userId
    account = userId
    const own = await takeJobsOf(userId)
    const left = listJobs().filter((job) => !isSame && !own.some(({ id }) => id === job.id))
    const back = own.filter((job) => !isKept(job)).map((job) => ({ ...job, hasWaited: true }))
    changeJobs((jobs) => [...back, ...jobs.filter((job) => !left.includes(job))])
    for (const { id } of left) tell(id, { status: 'waiting', reason: 'Signed out' })
    if (back.length > 0) void printKeptJobs()
  } catch (error) {
    logUnkept(error)
  }
}

// Printing

const working = new Set<string>()
/** Those for which something was added while they were worked on. */
const wanted = new Set<string>()
/**
 * How many tickets in a row a printer has taken without a word of whether it printed them. Some hang up after each: the
 * kitchen would get copies of one ticket for ever, and none of the next.
 */
const doubts = new Map<string, number>()
const MOST_DOUBTS = 3
const retries = new Map<string, { timer: ReturnType<typeof setTimeout>; wait: number }>()

/**
 * Null while the profile has none: the job goes to the next one that it is given. What a profile would have printed that
 * is deleted or switched off now, the default one prints, as it does for new tickets.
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
  retries.set(key, { timer: setTimeout(printKeptJobs, wait), wait })
}

/** False when it is not to be printed as it is. */
async function isStillRight(job: PrintJob): Promise<boolean> {
  const change = job.hasWaited ? await findChange(job) : []
  if (change === 'voided') await dropPrintJobs([job.id])
  else if (change.join() !== (job.fewer ?? []).join()) {
    changeJob(job.id, { fewer: change })
    return false
  }
  return isKept(job)
}

/** Guests who have waited for so long have asked, and somebody may have told the cook. */
const LATE_MINUTES = 10

function textOf({ text, isSent, createdAt, fewer = [] }: PrintJob): string {
  const minutes = Math.floor((+backendNow() - Date.parse(createdAt)) / 60_000)
  const marks = [
    ...(isSent ? [POSSIBLE_COPY] : []),
    ...(minutes >= LATE_MINUTES ? [`late by ${minutes} minutes`] : []),
    // Some may only have moved to another ticket.
    ...(fewer.length > 0 ? ['changed since, please ask:', ...fewer] : []),
  ]
  return marks.length > 0 ? markSlips(text, marks) : text
}

async function printJob(job: PrintJob, printer: SavedPrinter, onTrouble: (error: unknown) => void) {
  await lineOf(printer.id).keepTurn((line) =>
    deliver(printer, textOf(job), undefined, {
      async onSending() {
        if (!(await isStillRight(job))) throw new PrintWithdrawn()
        changeJob(job.id, { isSent: true })
        // The kitchen does not wait for a long write of something else.
        await withTimeLimit(markJobSent(job.id), patience.end * 2, () => undefined).catch(logUnkept)
      },
      onTrouble(error) {
        line.onTrouble?.(error)
        onTrouble(error)
      },
      // It has the ticket, and prints it as soon as it has paper.
      holdFor: Infinity,
    }),
  )
  // Another one may have taken its place.
  if (!isKept(job)) return
  changeJobs((jobs) => jobs.filter(({ id }) => id !== job.id))
  tell(job.id, { status: 'printed' })
  await endJobs([job.id], job.lines ?? []).catch(logUnkept)
}

/** The oldest first, until one does not print. */
async function workOn(printer: SavedPrinter): Promise<void> {
  const findOwn = async () => {
    const printers = await findPrinters()
    return listJobs().filter(
      ({ profileId, heldFrom }) => printers.get(profileId)?.id === printer.id && heldFrom !== printer.id,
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
      // It may only have been busy with another register when it took these without a word: each is tried once more.
      if (listJobs().some(({ heldFrom }) => heldFrom === printer.id)) {
        changeJobs((jobs) =>
          jobs.map((one) => (one.heldFrom === printer.id ? { ...one, heldFrom: undefined } : one)),
        )
        doubts.set(printer.id, MOST_DOUBTS - 1)
      }
      const rest = new Set((await findOwn()).map(({ id }) => id))
      changeJobs((jobs) => jobs.map((one) => (rest.has(one.id) ? { ...one, reason: undefined } : one)))
    } catch (error) {
      if (error instanceof PrintWithdrawn || !isKept(job)) continue
      console.warn(`[PrintJobs] "${job.title}" did not print:`, error)
      if (isUnclear(error)) {
        const count = (doubts.get(printer.id) ?? 0) + 1
        doubts.set(printer.id, count)
        if (count >= MOST_DOUBTS) {
          changeJob(job.id, { heldFrom: printer.id })
          setAside([job.id], `${printer.name} does not say whether it has printed: look there`)
          continue
        }
      }
      await setOwnAside(error)
      // Jobs that were added meanwhile are set aside as well. Trying them at once would never end: two profiles of one
      // printer, or two printers without paper, would go on asking for each other.
      wanted.delete(printer.id)
      return retryLater(printer.id)
    }
  }
}

const NO_PRINTER = 'No printer is assigned'

/** Prints what is kept, on all printers at once. Never fails, and goes on by itself until nothing is left. */
export async function printKeptJobs(): Promise<void> {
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
    if (working.has(printer.id)) {
      wanted.add(printer.id)
      continue
    }
    working.add(printer.id)
    void workOn(printer).finally(() => {
      working.delete(printer.id)
      if (wanted.delete(printer.id)) void printKeptJobs()
    })
  }
}

/**
 * Keeps the jobs, together with what `alsoWrite` writes, and prints them. The answers tell of each whether it printed, as
 * soon as that is known. One that waits already is not kept twice.
 */
export async function keepPrintJobs(
  requests: NewPrintJob[],
  alsoWrite?: (tx: SqliteConnection) => Promise<void>,
): Promise<Promise<JobOutcome>[]> {
  await load()
  const entries = requests.map((request) => {
    const known = listJobs().find((job) => job.signature === request.signature)
    const job: PrintJob = known ?? {
      isSent: false,
      createdAt: backendNow().toISOString(),
      ...request,
      id: randomUUID(),
    }
    return { job, isNew: !known }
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
  await insertJobs(added, account, alsoWrite).catch(logUnkept)
  void printKeptJobs()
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
  ).catch(logUnkept)
}

/** Somebody has looked after the printers: whatever they used to answer, they are asked anew. */
export async function printNow(): Promise<void> {
  for (const printer of (await findPrinters()).values()) if (printer) forgetManners(printer.id)
  changeJobs((jobs) => jobs.map((job) => ({ ...job, heldFrom: undefined })))
  await printKeptJobs()
}
