import { type ComparedLine, listAddedQuantities } from '@/services/domain/ticket-service/line-comparison'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import { distinct } from '@/utils/distinct'
import { withoutNoise } from '@/utils/numbers'

import { type AlsoWrite, writeOwnRound } from '../own-rounds'
import { partCopies, type Repeats } from './copies'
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

function mapCartItems(items: readonly KitchenPrintItem[], ticketId?: string): KitchenPrintLine[] {
  const names = new Map(usePOSDataStore.getState().activeDepartments.map(({ id, name }) => [id, name ?? '']))
  return items.map((item) => toPrintLine(item, names, ticketId))
}

const linesOfThisDevice = (items: readonly KitchenPrintItem[], ticketId?: string): KitchenPrintLine[] =>
  filterDepartmentPrintItems(
    mapCartItems(items, ticketId),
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
  /** Tells two equal updates of a ticket apart. */
  changeId?: string
  /** For a print of the whole ticket. */
  repeats?: Repeats
}

async function printOnce(
  lines: KitchenPrintLine[],
  meta: KitchenTicketMeta,
  { changeId, repeats, ...request }: PrintOptions,
): Promise<KitchenPrintResult> {
  if (lines.length === 0) return { status: 'skipped', reason: 'nothing-to-print' }
  const identity = [meta.ticketId, meta.isUpdate && (changeId ?? true)]
  const { claimed, release } = claimSlips(identity, groupByDepartment(lines), Date.now())
  const groups = repeats ? await partCopies(claimed, repeats) : claimed
  if (groups.length === 0) {
    const waiting = usePrintJobsStore.getState().jobs.find(({ ticketId }) => ticketId === meta.ticketId)
    return waiting?.reason
      ? { status: 'waiting', departments: [], message: waiting.reason }
      : { status: 'skipped', reason: 'duplicate' }
  }

  const failures = await printGroupsByProfile(groups, meta, { identity, ...request })
  if (failures.length === 0) return { status: 'printed' }
  const unrouted = failures.filter(({ isWaiting }) => !isWaiting)
  release(unrouted.flatMap((failure) => failure.groups))
  const result = unrouted.length > 0 ? toResult('failed', unrouted) : toResult('waiting', failures)
  console.error('[KitchenAutoPrinter] Not printed:', messagesOf(failures))
  return result
}

/** `changeId` is the id of the save, by which registers know the round. */
const printForNewTicket = async (
  items: readonly KitchenPrintItem[],
  meta: KitchenTicketMeta,
  changeId?: string,
) =>
  printOnce(
    await withDepartmentNames(linesOfThisDevice(items, meta.ticketId)),
    { ...meta, isUpdate: false },
    { whole: items, alsoWrite: changeId ? writeOwnRound(changeId) : undefined },
  )

/** Prints all of a ticket, or of a sale, also where the kitchen has had some of it. */
const printWholeOrder = async (
  items: readonly KitchenPrintItem[],
  meta: KitchenTicketMeta,
  repeats: Repeats = 'marked as copies',
) =>
  printOnce(
    await withDepartmentNames(linesOfThisDevice(items, meta.ticketId)),
    { ...meta, isUpdate: false },
    { whole: items, repeats },
  )

/** Prints what another register has ordered. `meta.isUpdate` says whether the kitchen has had a slip of the ticket. */
const printRound = async (
  items: readonly KitchenPrintItem[],
  meta: KitchenTicketMeta,
  round: { changeId: string; orderedAt: string; whole: readonly ComparedLine[]; alsoWrite?: AlsoWrite },
) =>
  printOnce(await withDepartmentNames(linesOfThisDevice(items, meta.ticketId)), meta, {
    ...round,
    waitsForPrinter: true,
  })

/** What each line has more than when its ticket was loaded. */
const gainsOf = (items: readonly KitchenPrintItem[]) =>
  items.flatMap((item) => {
    const quantity = withoutNoise((item.quantity || 1) - (item.ticketLine?.quantity ?? 0))
    return quantity > 0 ? [{ ...item, quantity }] : []
  })

/** Prints what was added. The saved lines need their options, or every line with options counts as new. */
const printForTicketUpdate = async (
  items: readonly KitchenPrintItem[],
  saved: SavedLines,
  meta: KitchenTicketMeta,
  changeId?: string,
) =>
  printOnce(
    linesOfThisDevice(computeDeltaCartItems(items, saved), meta.ticketId),
    { ...meta, isUpdate: true },
    {
      changeId,
      whole: items,
      gains: mapCartItems(gainsOf(items), meta.ticketId),
      alsoWrite: changeId ? writeOwnRound(changeId) : undefined,
    },
  )

/** No printer's failure is thrown: the answer says what happened, and the caller tells the cashier. */
export const KitchenAutoPrinter = {
  printForNewTicket,
  printForTicketUpdate,
  printRound,
  printWholeOrder,
  mapCartItems,
  groupByDepartment,
  buildEscPosTicket,
  printGroupsByProfile,
  computeDeltaCartItems,
  leavesOut,
}
