/*
 * Decides which departments each kitchen profile prints and keeps a department from being on two
 * of them. Ids are normalized before they are compared, so different spellings of "no category"
 * count as one department. The functions return new profiles and leave the given ones unchanged.
 */
import { UNCATEGORIZED_ID } from '@/constants/departments'
import type { PrinterProfile } from '@/types/printer-profile'

/**
 * Null, blanks, 'general' and 'uncategorized' become `UNCATEGORIZED_ID`. Case counts, so 'General'
 * stays as it is.
 */
export function normalizePrinterDepartmentId(id: string | null | undefined): string {
  const text = String(id ?? '').trim()
  return ['', 'general', 'uncategorized'].includes(text) ? UNCATEGORIZED_ID : text
}

/**
 * Normalizing precedes the Set, so 'general', '' and 'bar' give two ids, not three.
 */
const normalizeAll = (ids: readonly string[]): string[] => [...new Set(ids.map(normalizePrinterDepartmentId))]

/**
 * A stored false wins over the function, because `??` passes on only null and undefined.
 */
export const isKitchenProfile = (profile: PrinterProfile): boolean =>
  profile.capabilities.in_person_order_tickets ??
  (profile.function === 'kitchen_ticket' || profile.function === 'department_ticket')

export const departmentsOf = (profile: PrinterProfile): string[] =>
  normalizeAll(profile.options.departmentIds ?? [])

const withDepartments = (profile: PrinterProfile, departmentIds: string[]): PrinterProfile => ({
  ...profile,
  options: { ...profile.options, departmentIds },
})

/** A department prints in one place: every other kitchen profile loses it. */
export function moveDepartments(
  profiles: PrinterProfile[],
  profileId: string,
  departmentIds: readonly string[],
  now: number,
): PrinterProfile[] {
  // Without this check, an unknown id would take the departments from the others and give them to
  // nobody.
  if (!profiles.some(({ id }) => id === profileId)) return profiles
  const moved = normalizeAll(departmentIds)
  return profiles.map((profile) => {
    // The given list replaces the profile's departments and is not added to them.
    if (profile.id === profileId) return { ...withDepartments(profile, moved), updatedAt: now }
    if (!isKitchenProfile(profile)) return profile
    const assigned = departmentsOf(profile)
    const left = assigned.filter((id) => !moved.includes(id))
    // A profile that loses nothing stays the same object and keeps its `updatedAt`.
    return left.length === assigned.length ? profile : { ...withDepartments(profile, left), updatedAt: now }
  })
}

/** Of two kitchen profiles that name the same department, the later one keeps it. */
export const enforceExclusiveDepartmentAssignments = (profiles: PrinterProfile[]): PrinterProfile[] =>
  profiles.map((profile, index) => {
    if (!isKitchenProfile(profile)) return profile
    // With 'bar' and 'grill' on the first profile and 'bar' on the second, the first is left with
    // 'grill'.
    const taken = profiles
      .slice(index + 1)
      .filter(isKitchenProfile)
      .flatMap(departmentsOf)
    return withDepartments(
      profile,
      departmentsOf(profile).filter((id) => !taken.includes(id)),
    )
  })
