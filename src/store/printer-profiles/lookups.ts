/*
 * Picks the profile that prints a given kind of paper or a given department's tickets. Disabled
 * profiles are left out before anything else, and null means that no profile fits.
 */
import type { PrinterCapability, PrinterProfile, PrinterProfileFunction } from '@/types/printer-profile'

import { DEFAULT_KITCHEN_PROFILE_ID } from './defaults'
import { departmentsOf, isKitchenProfile, normalizePrinterDepartmentId } from './departments'

/**
 * A function without an entry here is matched by the profile's `function` alone.
 */
const capabilityOf: Partial<Record<PrinterProfileFunction, PrinterCapability>> = {
  receipt: 'receipts',
  kitchen_ticket: 'in_person_order_tickets',
  department_ticket: 'in_person_order_tickets',
  bill: 'bill_printing',
}

/**
 * List order decides among equals, and a profile without a printer is still returned if no
 * candidate has one.
 */
const preferWithPrinter = (candidates: PrinterProfile[]): PrinterProfile | undefined =>
  candidates.find((profile) => profile.assignedPrinterId) ?? candidates[0]

const printsReceipts = (profile: PrinterProfile) =>
  profile.capabilities.receipts || profile.function === 'receipt'

export function findProfileByFunction(
  profiles: PrinterProfile[],
  name: PrinterProfileFunction,
): PrinterProfile | null {
  const enabled = profiles.filter((profile) => profile.enabled)
  const capability = capabilityOf[name]
  // Capabilities are asked first. The match by function catches profiles stored without them,
  // which arrive with an empty object.
  const own =
    preferWithPrinter(enabled.filter((profile) => capability && profile.capabilities[capability])) ??
    enabled.find((profile) => profile.function === name)
  if (own) return own
  // A bill can go out through a receipt profile; other functions have no such substitute.
  return name === 'bill' ? (preferWithPrinter(enabled.filter(printsReceipts)) ?? null) : null
}

export function findProfileForDepartment(
  profiles: PrinterProfile[],
  departmentId: string | null | undefined,
): PrinterProfile | null {
  const wanted = normalizePrinterDepartmentId(departmentId)
  const kitchens = profiles.filter((profile) => profile.enabled && isKitchenProfile(profile))
  // A department that no kitchen claims goes to the default kitchen profile. If that one is
  // disabled or gone the result is null, even when other kitchens are enabled.
  return (
    kitchens.find((profile) => departmentsOf(profile).includes(wanted)) ??
    kitchens.find(({ id }) => id === DEFAULT_KITCHEN_PROFILE_ID) ??
    null
  )
}
