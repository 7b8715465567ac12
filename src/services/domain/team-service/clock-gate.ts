import { getCurrentUserId } from '@/services/platform/database/records'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { TeamClockGateStatus, TeamMember } from '@/types/team'

import { getCurrentLocationId } from '../location-fallback-service'
import { readAll } from '@/services/domain/shared/backend-reads'
import { getClockGateDecision, isBusinessOwnerTeamMember } from '../team-owner'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { logFailure } from '@/utils/errors'
import { autoClockOutActiveSessions } from './auto-clock-out'
import { findLocalSession } from './local-sessions'
import { getAllTeamMembers, isActiveNonOwnerTeamMember } from './members'
import type { Operator } from './operator'

interface GateOptions {
  locationId?: string | null
  /** Closes the location's open sessions first. */
  resetActiveSessions?: boolean
  teamMembers?: TeamMember[]
}

/**
 * Members of every location, so that nobody from another one passes for the owner. The backend is asked only when this
 * device has no member besides the owner.
 */
async function listForGate(loaded?: TeamMember[]): Promise<TeamMember[]> {
  if (loaded?.some(isActiveNonOwnerTeamMember)) return loaded
  const copies = await teamSyncService.getCachedTeamMembers()
  if (copies.some(isActiveNonOwnerTeamMember)) return copies
  return loaded ?? getAllTeamMembers()
}

/**
 * Whether the location's registers open only to a clocked-in member, and who that is here. Sessions at other registers
 * are not looked up, because a start must not wait for the backend.
 */
export async function getTeamClockGateStatus(
  operator: Operator,
  { locationId: requestedLocationId, resetActiveSessions, teamMembers }: GateOptions = {},
): Promise<TeamClockGateStatus> {
  const locationId = requestedLocationId || getCurrentLocationId()
  if (resetActiveSessions) await autoClockOutActiveSessions(operator, locationId)
  const members = await listForGate(teamMembers)
  const activeSession = await findLocalSession(operator, locationId)
  return { ...getClockGateDecision(members, activeSession !== null), activeSession }
}

/** At any location. Throws when neither this device nor the backend can tell. */
export const hasNonOwnerTeamMembers = (): Promise<boolean> =>
  logFailure('Error in hasNonOwnerTeamMembers:', async () => {
    const copies = await teamSyncService.getCachedTeamMembers()
    if (copies.some(isActiveNonOwnerTeamMember)) return true
    if (!(await mayDeviceBeOnline())) throw new Error('Offline with no cached non-owner team members')
    if (!(await getCurrentUserId())) {
      throw new Error('No authenticated user while checking non-owner team members')
    }
    return (await getAllTeamMembers()).some(isActiveNonOwnerTeamMember)
  })

/** Without those who work at every location. */
export async function getNonOwnerTeamMemberCount(requestedLocationId?: string | null): Promise<number> {
  try {
    const locationId = requestedLocationId || getCurrentLocationId()
    const ownerId = await getCurrentUserId()
    if (!ownerId) return 0
    const members = await readAll(() =>
      supabase
        .from('team_members')
        .select('id, user_id, business_owner_id, is_active, location_id, job_role:job_roles(level, name)')
        .match({
          business_owner_id: ownerId,
          is_active: true,
          ...(locationId && { location_id: locationId }),
        }),
    )
    return members.filter((member) => !isBusinessOwnerTeamMember(member)).length
  } catch (error) {
    console.error('Error getting non-owner team member count:', error)
    return 0
  }
}
