import { getCurrentUserId } from '@/services/platform/database/records'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { ClockSession } from '@/types/team'

import { getCurrentLocationId } from '../location-fallback-service'
import { readAll } from '@/services/domain/shared/backend-reads'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { normalizeTeamMember } from './directory'
import { findLocalSession } from './local-sessions'
import { type Operator, setOperator } from './operator'
import { askBriefly } from './patience'

/** The open sessions of the owner's members at all registers, newest first. */
export async function listOpenOnBackend(
  ownerId: string,
  locationId?: string | null,
): Promise<ClockSession[]> {
  const sessions = await readAll(() => {
    const open = supabase
      .from('clock_sessions')
      .select('*, team_member:team_members!inner(*, job_role:job_roles(*))')
      .match({ is_active: true, 'team_member.business_owner_id': ownerId })
      .order('clock_in_time', { ascending: false })
    return locationId ? open.eq('location_id', locationId) : open
  })
  return sessions.map((session) => ({ ...session, team_member: normalizeTeamMember(session.team_member) }))
}

async function findElsewhere(locationId: string | null): Promise<ClockSession | null> {
  if (!(await mayDeviceBeOnline())) return null
  const ownerId = await getCurrentUserId()
  if (!ownerId) {
    console.log('[TeamService] No user ID found')
    return null
  }
  for (const session of await listOpenOnBackend(ownerId, locationId)) {
    // If this device has the session too, it was closed here, and the backend has not heard of that yet.
    if (!(await teamSyncService.getOfflineClockSessionById(session.id))) return session
  }
  console.log('[TeamService] No active session found')
  return null
}

/** This register's open session, else the newest open one of the location at another register. */
export async function getCurrentActiveSession(
  operator: Operator,
  requestedLocationId?: string | null,
): Promise<ClockSession | null> {
  try {
    const locationId = requestedLocationId || getCurrentLocationId()
    const local = await findLocalSession(operator, locationId)
    if (local) return local
    const found = await askBriefly('Active session lookup', () => findElsewhere(locationId))
    // Whoever clocked in meanwhile stays the operator.
    if (found && !operator.currentSession) setOperator(operator, found, found.team_member ?? null, null)
    return operator.currentSession
  } catch (error) {
    console.error('[TeamService] Error getting current active session:', error)
    return null
  }
}
