import {
  type ComparedLine,
  lineKey,
  listAddedQuantities,
} from '@/services/domain/ticket-service/line-comparison'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import { distinct } from '@/utils/distinct'

import { forgetLeftOut, writeLeftOut } from '../kept-jobs/table'
import { dishesOf, partCopies } from './copy-slips'
import { withDepartmentNames } from './department-names'
import {
  filterDepartmentPrintItems,
  groupByDepartment,
  type KitchenPrintItem,
  type KitchenPrintLine,
  toPrintLine,
} from './lines'
import { type KitchenPrintFailure, type KitchenPrintRequest, printGroupsByProfile } from './print-jobs'
import { claimSlips } from './recent-prints'
import { buildEscPosTicket, type KitchenTicketMeta, resolveDepartmentLabel } from './ticket-text'

export { filterDepartmentPrintItems, type KitchenPrintItem } from './lines'
export { routeDepartmentGroups } from './print-jobs'
export type { KitchenTicketMeta } from './ticket-text'

export type KitchenPrintResult =
  | { status: 'printed' }
  | { status: 'skipped'; reason: 'nothing-to-print' | 'duplicate' }
  /** `departments` got no ticket; all others did. */
  | { status: 'failed'; departments: string[]; message: string }
  /** These print as soon as their printers can: asking for them again would change nothing. */
  | { status: 'waiting'; departments: string[]; message: string }

type SavedLines = readonly ComparedLine[] | null | undefined

function mapCartItems(items: readonly KitchenPrintItem[]): KitchenPrintLine[] {
  const names = new Map(usePOSDataStore.getState().activeDepartments.map(({ id, name }) => [id, name ?? '']))
  return items.map((item) => toPrintLine(item, names))
}

const linesOfThisDevice = (items: readonly KitchenPrintItem[]): KitchenPrintLine[] =>
  filterDepartmentPrintItems(
    mapCartItems(items),
    useTicketDisplaySettingsStore.getState().departmentFilterIds ?? [],
  )

/** Whether some of these are of departments that this device does not print. */
const leavesOut = (items: readonly Omit<KitchenPrintItem, 'modifiers'>[]): boolean =>
  linesOfThisDevice(items).length < items.length

const computeDeltaCartItems = (items: readonly KitchenPrintItem[], saved: SavedLines): KitchenPrintItem[] =>
  listAddedQuantities(saved ?? [], items).map((item) => ({
    ...item,
    totalPrice: (item.customPrice ?? item.price ?? 0) * item.quantity,
  }))

const messagesOf = (failures: KitchenPrintFailure[]) =>
  distinct(failures.map(({ message }) => message)).join(' ')

const toResult = (status: 'failed' | 'waiting', failures: KitchenPrintFailure[]): KitchenPrintResult => ({
  status,
  departments: distinct(
    failures.flatMap(({ groups }) =>
      groups.map(({ departmentName }) => resolveDepartmentLabel(departmentName)),
    ),
  ),
  message: messagesOf(failures),
})

interface PrintOptions extends Omit<KitchenPrintRequest, 'identity'> {
  /** What the ticket had before: two updates may add the same. */
  saved?: SavedLines
  /** Two registers may add the same to a ticket. */
  isFromElsewhere?: boolean
  /** Somebody asks for all of the ticket, which had these before. */
  stored?: readonly KitchenPrintItem[]
}

/** Somebody will print them by hand: the kitchen has not had them. */
async function noteLeftOut(ticketId: string, lines: readonly KitchenPrintLine[]): Promise<void> {
  if (lines.length === 0) return
  await writeLeftOut(ticketId, dishesOf(lines)).catch((error) =>
    console.error('[KitchenAutoPrinter] What was left out could not be written down:', error),
  )
}

async function printOnce(
  lines: KitchenPrintLine[],
  meta: KitchenTicketMeta,
  { saved, isFromElsewhere, stored, ...request }: PrintOptions = {},
): Promise<KitchenPrintResult> {
  if (lines.length === 0) return { status: 'skipped', reason: 'nothing-to-print' }
  const before = saved?.map((line) => [lineKey(line), line.quantity])
  const identity = [meta.ticketId, meta.isUpdate, before, isFromElsewhere]
  const { claimed, release } = claimSlips(identity, groupByDepartment(lines), Date.now())
  if (claimed.length === 0) {
    const waiting = usePrintJobsStore.getState().jobs.find(({ ticketId }) => ticketId === meta.ticketId)
    return waiting?.reason
      ? { status: 'waiting', departments: [], message: waiting.reason }
      : { status: 'skipped', reason: 'duplicate' }
  }

  const { groups, inPlaceOf } = stored
    ? await partCopies(meta.ticketId, claimed, linesOfThisDevice(stored))
    : { groups: claimed, inPlaceOf: [] }
  const failures = await printGroupsByProfile(groups, meta, {
    identity,
    inPlaceOf,
    // Like the waiting slips whose place these take.
    waitsForPrinter: inPlaceOf.length > 0,
    ...request,
  })
  if (failures.length === 0) return { status: 'printed' }
  const unrouted = failures.filter(({ isKept }) => !isKept)
  const missing = unrouted.flatMap((failure) => failure.groups)
  release(missing)
  await noteLeftOut(
    meta.ticketId,
    missing.flatMap(({ copy, items }) => (copy ? [] : items)),
  )
  const result = unrouted.length > 0 ? toResult('failed', unrouted) : toResult('waiting', failures)
  console.error('[KitchenAutoPrinter] Not printed:', messagesOf(failures))
  return result
}

const printForNewTicket = async (
  items: readonly KitchenPrintItem[],
  meta: KitchenTicketMeta,
  alsoWrite?: PrintOptions['alsoWrite'],
) =>
  printOnce(
    await withDepartmentNames(linesOfThisDevice(items)),
    { ...meta, isUpdate: false },
    { whole: items, alsoWrite },
  )

/**
 * Prints all of a ticket, or of a sale, for somebody who asks for it. What the kitchen has had is marked as a copy, and what
 * waits of the ticket gives way. `stored` is what of it was saved before.
 */
const printByHand = async (
  items: readonly KitchenPrintItem[],
  meta: KitchenTicketMeta,
  stored: readonly KitchenPrintItem[],
) =>
  printOnce(
    await withDepartmentNames(linesOfThisDevice(items)),
    { ...meta, isUpdate: false },
    { whole: items, stored, alsoWrite: (tx) => forgetLeftOut(tx, meta.ticketId) },
  )

/** For a ticket that is saved without a print. */
const leaveOut = (items: readonly KitchenPrintItem[], saved: SavedLines, ticketId: string) =>
  noteLeftOut(ticketId, linesOfThisDevice(computeDeltaCartItems(items, saved)))

/** Prints what has come from another register: the caller knows whether the kitchen has had others of the ticket. */
const printRound = async (
  items: readonly KitchenPrintItem[],
  meta: KitchenTicketMeta,
  options: PrintOptions,
) =>
  printOnce(await withDepartmentNames(linesOfThisDevice(items)), meta, {
    ...options,
    whole: options.saved ?? [],
    isFromElsewhere: true,
  })

/** Prints what was added. The saved lines need their options, or every line with options counts as new. */
const printForTicketUpdate = async (
  items: readonly KitchenPrintItem[],
  saved: SavedLines,
  meta: KitchenTicketMeta,
  alsoWrite?: PrintOptions['alsoWrite'],
) =>
  printOnce(
    linesOfThisDevice(computeDeltaCartItems(items, saved)),
    { ...meta, isUpdate: true },
    { saved, whole: items, alsoWrite },
  )

/** No printer's failure is thrown: the answer says what happened, and the caller tells the cashier. */
export const KitchenAutoPrinter = {
  printForNewTicket,
  printForTicketUpdate,
  printRound,
  printByHand,
  leaveOut,
  mapCartItems,
  groupByDepartment,
  buildEscPosTicket,
  printGroupsByProfile,
  computeDeltaCartItems,
  leavesOut,
}
