import type { ClockGateDecision, TeamMember } from '@/types/team'

import { getClockGateDecision } from './team-owner'

export const getLocalClockGateDecision = (members?: readonly TeamMember[] | null): ClockGateDecision =>
  getClockGateDecision(members ?? [], false)

/**
 * A gate that was closed once stays closed: an empty or failed look-up must not hand the register to anybody.
 * Only a sign-out opens it again.
 */
export const resolveStickyHasTeamMembers = (found: {
  fetchedHasTeamMembers: boolean
  previousHasTeamMembers: boolean
  localMembers?: readonly TeamMember[] | null
  /** Changes nothing: a look-up that finds nobody proves no more than one that failed. */
  fetchSucceeded: boolean
}): boolean =>
  found.fetchedHasTeamMembers ||
  found.previousHasTeamMembers ||
  getLocalClockGateDecision(found.localMembers).hasTeamMembers

/** The first list, unless only the second has members other than the owner. */
export function preferAvailableTeamMembers(
  primary?: TeamMember[] | null,
  fallback?: TeamMember[] | null,
): TeamMember[] {
  const hasOthers = (members?: TeamMember[] | null) => getLocalClockGateDecision(members).hasTeamMembers
  return (!hasOthers(primary) && hasOthers(fallback) ? fallback : primary) ?? []
}
