import { replaceEqualDeep } from '@tanstack/react-query'

import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { getProfile } from '@/services/domain/profile-service'
import { getLocalClockGateDecision } from '@/services/domain/team-clock-gate'
import { teamService } from '@/services/domain/team-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { mayBeOnline } from '@/services/platform/online'
import { useAppStore } from '@/store/useAppStore'
import { useTeamStore } from '@/store/useTeamStore'
import { createSingleFlight } from '@/utils/single-flight'

// An answer is dropped when its store has changed meanwhile: by an edit, another location or a sign-out.

async function refreshProfile(userId: string): Promise<void> {
  const before = useAppStore.getState().userProfile
  if (!before) return
  const found = await getProfile(userId)
  const { userProfile, setUserProfile } = useAppStore.getState()
  if (found && userProfile === before) setUserProfile(replaceEqualDeep(before, found))
}

async function refreshStaff(locationId: string): Promise<void> {
  const before = useTeamStore.getState()
  const [members, roles] = await Promise.all([
    teamService.getTeamMembers(locationId),
    teamService.getJobRoles(),
  ])
  // Staff of other locations count too: as soon as somebody is hired anywhere, this register asks for a PIN.
  const everybody = await teamSyncService.getCachedTeamMembers()
  if (getCurrentLocationId() !== locationId) return
  const store = useTeamStore.getState()
  if (roles.length > 0 && store.jobRoles === before.jobRoles) store.setJobRoles(roles)
  if (members.length > 0 && store.teamMembers === before.teamMembers) store.setTeamMembers(members)
  if (getLocalClockGateDecision(everybody).hasTeamMembers) store.setClockGateHasTeamMembers(true)
}

async function refresh(userId: string, locationId: string): Promise<void> {
  if (await mayBeOnline()) await Promise.all([refreshProfile(userId), refreshStaff(locationId)])
}

const runs = createSingleFlight<void>()

/**
 * Reads the profile, the staff and their rights from the backend: a load from the device does not bring what another
 * register has changed. Never rejects.
 */
export async function refreshBusiness(userId: string): Promise<void> {
  const locationId = getCurrentLocationId()
  if (!locationId) return
  const key = `${userId}:${locationId}`
  // A run under way may have missed the latest change: another follows it.
  await runs.find(key)?.catch(() => undefined)
  await runs
    .run(() => refresh(userId, locationId), key)
    .catch((error) => console.warn('[AppRefreshPlan] The profile and staff were not read again:', error))
}
