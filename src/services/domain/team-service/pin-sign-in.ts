/*
 * Finds the team member for a PIN, from the copy on the device if there is one and otherwise from
 * the backend. A copy answers at once and is checked against the backend afterwards, so a change
 * there takes effect at a later sign-in. Without a copy the backend decides, and a member it
 * admits is stored for the next time. Writes to the copies pass through ifStillSignedIn with the
 * owner for whom the backend was asked.
 */
import { persistDebugLog } from '@/services/platform/database/engine'
import { getCurrentUserId } from '@/services/platform/database/records'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { TeamMember } from '@/types/team'

import { getCurrentLocationId } from '../location-fallback-service'
import { requireUserId } from '@/services/domain/shared/backend-reads'
import { memberCanAccessLocation } from '../team-owner'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { ifStillSignedIn, normalizeTeamMember } from './directory'
import { withRole } from './members'

type LocationId = string | null | undefined

// Nothing here may log a PIN.

const findOnBackend = (ownerId: string, pin: string) =>
  supabase
    .from('team_members')
    .select(withRole)
    .match({ business_owner_id: ownerId, pin_code: pin, is_active: true })
    .maybeSingle()

const cacheMember = (ownerId: string, member: TeamMember) =>
  ifStillSignedIn(ownerId, () => teamSyncService.cacheTeamMembers([member]))

const forgetPin = (ownerId: string, pin: string) =>
  ifStillSignedIn(ownerId, () => teamSyncService.removeCachedTeamMemberByPin(pin))

async function refreshCachedPin(pin: string, locationId: LocationId): Promise<void> {
  const ownerId = (await mayDeviceBeOnline()) && (await getCurrentUserId())
  // Offline or without an account nothing can be learned, so the copy stays as it is.
  if (!ownerId) return
  const { data: member, error } = await findOnBackend(ownerId, pin)
  // A failed request says nothing about the member. Forgetting the PIN here would lock out staff
  // whenever the connection is poor.
  if (error) return
  if (member && memberCanAccessLocation(member, locationId)) await cacheMember(ownerId, member)
  else await forgetPin(ownerId, pin)
}

/** A member who has left or moved must not sign in here again. */
export function refreshCachedPinInBackground(pin: string, locationId?: LocationId): void {
  refreshCachedPin(pin, locationId).catch((error) =>
    console.warn('[TeamService] Background PIN cache refresh failed:', error),
  )
}

/**
 * The active member with this PIN who may work at the location. The copy on the device answers first, so that nobody
 * waits for the network.
 */
export async function authenticateWithPin(
  pin: string,
  requestedLocationId?: LocationId,
): Promise<TeamMember | null> {
  const locationId = requestedLocationId || getCurrentLocationId()
  const findCopy = () => teamSyncService.getCachedTeamMemberByPin(pin, locationId)
  const copy = await findCopy()
  if (copy) {
    // Not awaited: the copy decides this sign-in, whatever the backend answers later.
    refreshCachedPinInBackground(pin, locationId)
    void persistDebugLog('info', 'TeamService', 'Cached PIN auth successful', { memberId: copy.id })
    return normalizeTeamMember(copy)
  }
  if (!(await mayDeviceBeOnline())) return null
  try {
    const ownerId = await requireUserId()
    const { data: member, error } = await findOnBackend(ownerId, pin)
    // Two active members with the same PIN end here as well, since maybeSingle reports more than
    // one row as an error.
    if (error) {
      console.warn('[TeamService] Online auth failed, trying cached PIN', error)
      // Asks the device again, because a copy may have been stored while the request was running.
      return findCopy()
    }
    // Only a PIN that no active member has is forgotten here. A member who may not work at this
    // location is just refused by the next line.
    if (!member) await forgetPin(ownerId, pin)
    if (!member || !memberCanAccessLocation(member, locationId)) return null
    await cacheMember(ownerId, member)
    return normalizeTeamMember(member)
  } catch (error) {
    console.error('Error authenticating with PIN:', error)
    void persistDebugLog('error', 'TeamService', 'PIN auth error', error)
    return findCopy()
  }
}
