import { type ComparedLine, lineKey } from '@/services/domain/ticket-service/line-comparison'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { OrderedDish } from '@/store/usePrintJobsStore'
import { usePrinterProfilesStore, whenPrinterProfilesLoaded } from '@/store/usePrinterProfilesStore'
import type { PrinterProfile } from '@/types/printer-profile'
import { withoutNoise } from '@/utils/numbers'

import { layOut } from '../delivery'
import { addPrintJobs, type NewPrintJob } from '../waiting-jobs'
import { requirePrinterOf } from '../print-routing'
import { toSlipLines } from './copies'
import type { DepartmentPrintGroup, KitchenPrintLine } from './lines'
import { buildPrintSignature } from './recent-prints'
import { buildSlip, type KitchenTicketMeta, resolveDepartmentLabel } from './ticket-text'

export interface DepartmentRoute {
  /** Null for the departments that no profile prints. */
  profile: PrinterProfile | null
  groups: DepartmentPrintGroup[]
}

/** What did not print. */
export interface KitchenPrintFailure {
  groups: DepartmentPrintGroup[]
  message: string
  /** It prints as soon as its printer can. Otherwise somebody has to print it again. */
  isWaiting: boolean
}

/** What belongs to a print beside its lines. */
export interface KitchenPrintRequest {
  /** All that tells one print from another. */
  identity: unknown
  /** All lines of the ticket. */
  whole?: readonly ComparedLine[]
  /** Nobody at the counter learns that the profile has no printer: the tickets wait for one. */
  waitsForPrinter?: boolean
  /** What each ticket line has gained. A slip adds up equal lines, so it cannot tell which of them it has printed. */
  gains?: readonly KitchenPrintLine[]
  /** Now, when missing. */
  orderedAt?: string
  /** Writes in the transaction that stores the slips. */
  alsoWrite?: (tx: SqliteConnection) => Promise<void>
}

export function routeDepartmentGroups(
  groups: DepartmentPrintGroup[],
  findProfile: (departmentId: string) => PrinterProfile | null,
): DepartmentRoute[] {
  const routes: DepartmentRoute[] = []
  for (const group of groups) {
    const profile = findProfile(group.departmentId)
    const route = routes.find((other) => other.profile?.id === profile?.id)
    if (route) route.groups.push(group)
    else routes.push({ profile, groups: [group] })
  }
  return routes
}

function listOrdered(groups: DepartmentPrintGroup[], whole: readonly ComparedLine[]): OrderedDish[] {
  const names = new Map(groups.flatMap(({ items }) => items.map(({ kind, itemName }) => [kind, itemName])))
  return [...names].flatMap(([kind, name]) => {
    if (!kind) return []
    const lines = whole.filter((line) => lineKey(line) === kind)
    const quantity = withoutNoise(lines.reduce((sum, line) => sum + (line.quantity ?? 0), 0))
    return [{ kind, name, quantity }]
  })
}

interface PreparedRoute {
  slips: { group: DepartmentPrintGroup; job: NewPrintJob }[]
  failures: KitchenPrintFailure[]
}

async function prepare(
  { profile, groups }: DepartmentRoute,
  meta: KitchenTicketMeta,
  { identity, whole = [], gains, orderedAt, waitsForPrinter }: KitchenPrintRequest,
): Promise<PreparedRoute> {
  const unrouted = (failed: DepartmentPrintGroup[], message: string) => ({
    groups: failed,
    message,
    isWaiting: false,
  })
  if (!profile) {
    const failures = groups.map((group) =>
      unrouted(
        [group],
        `No enabled default Kitchen printer profile is available for department "${group.departmentName}".`,
      ),
    )
    return { slips: [], failures }
  }
  const printer = await requirePrinterOf(profile.id).catch(() => null)
  if (!printer && !waitsForPrinter) {
    const message = profile.assignedPrinterId
      ? `Failed to print departments for profile "${profile.name}".`
      : `Profile "${profile.name}" has no assigned printer.`
    return { slips: [], failures: [unrouted(groups, message)] }
  }
  const slips = groups.map((group) => {
    const { departmentName, items, noteChanges } = group
    const isCopy = noteChanges !== undefined
    const news = gains?.filter(({ kind }) => items.some((line) => line.kind === kind)) ?? items
    const job = {
      profileId: profile.id,
      ticketId: meta.ticketId,
      title: [meta.ticketName, resolveDepartmentLabel(departmentName)].filter(Boolean).join(' - '),
      ordered: listOrdered([group], whole),
      lines: isCopy ? toSlipLines(noteChanges).map((line) => ({ ...line, quantity: 0 })) : toSlipLines(news),
      isSent: isCopy,
      ...(orderedAt && { createdAt: orderedAt }),
      signature: buildPrintSignature([profile.id, identity, isCopy], [group]),
      text: printer ? layOut((width) => buildSlip(group, meta, width), printer) : buildSlip(group, meta),
    }
    return { group, job }
  })
  return { slips, failures: [] }
}

/**
 * One job for each slip, because some printers end the connection when they cut. Returns what did not print. That waits
 * on this device if its profile has a printer, or with `waitsForPrinter`.
 */
export async function printGroupsByProfile(
  groups: DepartmentPrintGroup[],
  meta: KitchenTicketMeta,
  request: KitchenPrintRequest = { identity: [meta.ticketId, meta.isUpdate, Date.now()] },
): Promise<KitchenPrintFailure[]> {
  await whenPrinterProfilesLoaded()
  const routes = routeDepartmentGroups(groups, usePrinterProfilesStore.getState().getProfileForDepartment)
  const prepared = await Promise.all(routes.map((route) => prepare(route, meta, request)))
  const slips = prepared.flatMap((route) => route.slips)
  const jobs = slips.map(({ job }) => job)
  const outcomes = jobs.length > 0 ? await Promise.all(await addPrintJobs(jobs, request.alsoWrite)) : []
  const waiting = outcomes.flatMap((outcome, index) =>
    outcome.status === 'waiting'
      ? [{ groups: [slips[index]!.group], message: outcome.reason, isWaiting: true }]
      : [],
  )
  return [...prepared.flatMap(({ failures }) => failures), ...waiting]
}
