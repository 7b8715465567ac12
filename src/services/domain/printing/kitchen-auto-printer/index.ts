import {
  type ComparedLine,
  lineKey,
  listAddedQuantities,
} from '@/services/domain/ticket-service/line-comparison'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { withDepartmentNames } from './department-names'
import {
  filterDepartmentPrintItems,
  groupByDepartment,
  type KitchenPrintItem,
  type KitchenPrintLine,
  toPrintLine,
} from './lines'
import { printGroupsByProfile } from './print-jobs'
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

const computeDeltaCartItems = (items: readonly KitchenPrintItem[], saved: SavedLines): KitchenPrintItem[] =>
  listAddedQuantities(saved ?? [], items).map((item) => ({
    ...item,
    totalPrice: (item.customPrice ?? item.price ?? 0) * item.quantity,
  }))

async function printOnce(
  lines: KitchenPrintLine[],
  meta: KitchenTicketMeta,
  saved?: SavedLines,
): Promise<KitchenPrintResult> {
  if (lines.length === 0) return { status: 'skipped', reason: 'nothing-to-print' }
  // Two updates may add the same: what was saved before tells them apart.
  const request = [meta.ticketId, meta.isUpdate, saved?.map((line) => [lineKey(line), line.quantity])]
  const { claimed, release } = claimSlips(request, groupByDepartment(lines), Date.now())
  if (claimed.length === 0) return { status: 'skipped', reason: 'duplicate' }

  const failures = await printGroupsByProfile(claimed, meta)
  if (failures.length === 0) return { status: 'printed' }
  const missing = failures.flatMap((failure) => failure.groups)
  release(missing)
  const message = failures.map((failure) => failure.message).join(' ')
  console.error(`[KitchenAutoPrinter] ${message}`)
  return {
    status: 'failed',
    departments: missing.map((group) => resolveDepartmentLabel(group.departmentName)),
    message,
  }
}

const printForNewTicket = async (items: readonly KitchenPrintItem[], meta: KitchenTicketMeta) =>
  printOnce(await withDepartmentNames(linesOfThisDevice(items)), { ...meta, isUpdate: false })

/** Prints what was added. The saved lines need their options, or every line with options counts as new. */
const printForTicketUpdate = async (
  items: readonly KitchenPrintItem[],
  saved: SavedLines,
  meta: KitchenTicketMeta,
) => printOnce(linesOfThisDevice(computeDeltaCartItems(items, saved)), { ...meta, isUpdate: true }, saved)

/** No printer's failure is thrown: the answer says what happened, and the caller tells the cashier. */
export const KitchenAutoPrinter = {
  printForNewTicket,
  printForTicketUpdate,
  mapCartItems,
  groupByDepartment,
  buildEscPosTicket,
  printGroupsByProfile,
  computeDeltaCartItems,
}
