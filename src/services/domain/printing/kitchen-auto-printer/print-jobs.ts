import { usePrinterProfilesStore, whenPrinterProfilesLoaded } from '@/store/usePrinterProfilesStore'
import type { PrinterProfile } from '@/types/printer-profile'

import { printRawTextByProfileId } from '../print-routing'
import type { DepartmentPrintGroup } from './lines'
import { buildJobText, type KitchenTicketMeta } from './ticket-text'

export interface DepartmentRoute {
  /** Null for the departments that no profile prints. */
  profile: PrinterProfile | null
  groups: DepartmentPrintGroup[]
}

export interface KitchenPrintFailure {
  groups: DepartmentPrintGroup[]
  message: string
}

export function routeDepartmentGroups(
  groups: DepartmentPrintGroup[],
  findProfile: (departmentId: string) => PrinterProfile | null,
): DepartmentRoute[] {
  const routes: DepartmentRoute[] = []
  for (const group of groups) {
    const profile = findProfile(group.departmentId)
    const route = routes.find((known) => known.profile?.id === profile?.id)
    if (route) route.groups.push(group)
    else routes.push({ profile, groups: [group] })
  }
  return routes
}

async function printRoute(
  { profile, groups }: DepartmentRoute,
  meta: KitchenTicketMeta,
): Promise<KitchenPrintFailure[]> {
  if (!profile) {
    return groups.map((group) => ({
      groups: [group],
      message: `No enabled default Kitchen printer profile is available for department "${group.departmentName}".`,
    }))
  }
  try {
    await printRawTextByProfileId(profile.id, buildJobText(groups, meta))
    return []
  } catch {
    // The routing has logged the cause.
    const message = profile.assignedPrinterId
      ? `Failed to print departments for profile "${profile.name}".`
      : `Profile "${profile.name}" has no assigned printer.`
    return [{ groups, message }]
  }
}

/** One job for each profile, all at once. Answers what did not print; that never keeps the rest from printing. */
export async function printGroupsByProfile(
  groups: DepartmentPrintGroup[],
  meta: KitchenTicketMeta,
): Promise<KitchenPrintFailure[]> {
  await whenPrinterProfilesLoaded()
  const routes = routeDepartmentGroups(groups, usePrinterProfilesStore.getState().getProfileForDepartment)
  return (await Promise.all(routes.map((route) => printRoute(route, meta)))).flat()
}
