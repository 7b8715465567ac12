/*
 * Turns a stored value of unknown shape into a usable list of printer profiles. Migration applies
 * the steps that the stored version lacks, and repair works without a version. Both first read the
 * value through `profilesIn`, which fills in missing options and capabilities that later code
 * reads without a check.
 */
import type { PrinterProfile } from '@/types/printer-profile'

import { defaultBillProfile, defaultProfiles } from './defaults'
import { enforceExclusiveDepartmentAssignments } from './departments'

/** Earlier versions stored profiles without options or capabilities. */
function profilesIn(stored: unknown): PrinterProfile[] {
  // `Object(null)` is an empty object, so a null or undefined value gives an empty list instead of
  // throwing.
  const { profiles } = Object(stored) as { profiles?: unknown }
  if (!Array.isArray(profiles)) return []
  return (profiles as PrinterProfile[]).filter(Boolean).map((profile) => ({
    ...profile,
    options: profile.options ?? {},
    capabilities: profile.capabilities ?? {},
  }))
}

const withBillProfile = (profiles: PrinterProfile[], now: number): PrinterProfile[] =>
  profiles.some((profile) => profile.function === 'bill' || profile.capabilities.bill_printing)
    ? profiles
    : [...profiles, defaultBillProfile(now)]

/** Before version 2 there was no bill profile; before 3 a department could be on several profiles. */
export function migrateProfiles(stored: unknown, version: number, now: number): PrinterProfile[] {
  if (typeof stored !== 'object' || stored === null) return defaultProfiles(now)
  // A copy of version 1 goes through both steps, one of version 2 only through the second.
  const profiles = version < 2 ? withBillProfile(profilesIn(stored), now) : profilesIn(stored)
  return version < 3 ? enforceExclusiveDepartmentAssignments(profiles) : profiles
}

/**
 * An empty list gets all the defaults, any other list at most the missing bill profile.
 */
export function repairProfiles(stored: unknown, now: number): PrinterProfile[] {
  const profiles = profilesIn(stored)
  return profiles.length === 0 ? defaultProfiles(now) : withBillProfile(profiles, now)
}
