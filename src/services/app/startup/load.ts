import { preferAvailableTeamMembers } from '@/services/domain/team-clock-gate'
import { teamService } from '@/services/domain/team-service'
import { ensureTeamSessionReady } from '@/services/domain/team-session-readiness'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys, teamQueryKeys } from '@/services/platform/query-keys'
import { useAppStore } from '@/store/useAppStore'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { CatalogGeneration } from '@/types/catalog-snapshot'
import type { BusinessProfile } from '@/types/profile'
import type { StartupReadiness } from '@/types/startup'
import type { JobRole, TeamClockGateStatus, TeamMember } from '@/types/team'

// Shared by the loads from the device and from the backend

export interface StartupRequest {
  userId?: string | null
  /** By default the current location. */
  locationId?: string | null
  /** Called at each step. Without `progress`, it stays as it was. */
  report: (step: string, progress?: number, error?: string) => void
}

export interface StartupLoad extends StartupRequest {
  userId: string
  readiness: StartupReadiness
  /** Rows loaded. */
  cachedData: Record<
    'categories' | 'departments' | 'items' | 'units' | 'discounts' | 'teamMembers' | 'jobRoles' | 'customers',
    number
  >
}

export const beginLoad = (request: StartupRequest, userId: string): StartupLoad => ({
  ...request,
  userId,
  readiness: {
    profile: 'missing',
    categories: 'missing',
    departments: 'missing',
    items: 'missing',
    units: 'missing',
    discounts: 'missing',
    team: 'missing',
    customers: 'skipped',
  },
  cachedData: {
    categories: 0,
    departments: 0,
    items: 0,
    units: 0,
    discounts: 0,
    teamMembers: 0,
    jobRoles: 0,
    customers: 0,
  },
})

type Source = 'cached' | 'fresh'

/** A load that outlasts a sign-out must not bring data back to the device after the wipe. */
export function assertSignedIn({ userId }: StartupLoad): void {
  if (useAuthStore.getState().user?.id !== userId) throw new Error('Data preload was cancelled')
}

/** A register without a current location gets the owner's default one. */
export function findLocationId({ locationId }: StartupLoad): string | null {
  const { currentLocation, locations, setCurrentLocation } = useLocationStore.getState()
  if (locationId || currentLocation) return locationId || currentLocation!.id
  const location = locations.find(({ is_default }) => is_default) ?? locations[0]
  if (location) setCurrentLocation(location)
  return location?.id ?? null
}

export function takeProfile(load: StartupLoad, profile: BusinessProfile | null, source: Source): void {
  assertSignedIn(load)
  const { setUserProfile, setProfileLoadingStatus } = useAppStore.getState()
  setUserProfile(profile)
  setProfileLoadingStatus('success')
  queryClient.setQueryData(['profile', load.userId], profile)
  load.readiness.profile = source
}

/** A new shop may have no items yet, but every owner has units. */
export function noteCatalog(
  { readiness, cachedData }: StartupLoad,
  generation: CatalogGeneration,
  source: Source,
): void {
  for (const dataset of ['categories', 'departments', 'items', 'discounts'] as const) {
    readiness[dataset] = source
  }
  readiness.units = generation.unitCount > 0 ? source : 'missing'
  cachedData.categories = generation.categoryCount
  cachedData.departments = generation.departmentCount
  cachedData.items = generation.itemCount
  cachedData.units = generation.unitCount
  cachedData.discounts = generation.discountCount
}

export function takeCustomers(load: StartupLoad, customers: unknown[], locationId: string, source: Source) {
  queryClient.setQueryData(queryKeys.customers.list({ includeInactive: false, locationId }), customers)
  load.cachedData.customers = customers.length
  load.readiness.customers = source
}

/** Without them, an item would be sold without its options. */
export function takeModifiers(load: StartupLoad, itemIds: string[]): void {
  assertSignedIn(load)
  queryClient.setQueryData(queryKeys.modifiers.list({ itemIdsWithModifiers: true }), itemIds)
}

type Staff = [TeamMember[], JobRole[]]

export const readTeam = (locationId: string, source: Source): Promise<Staff> =>
  source === 'cached'
    ? Promise.all([teamSyncService.getCachedTeamMembers(locationId), teamSyncService.getCachedJobRoles()])
    : Promise.all([teamService.getTeamMembers(locationId), teamService.getJobRoles()])

/** Puts the location's staff in place and finds out who operates this register. */
export async function takeTeam(
  load: StartupLoad,
  [members, roles]: Staff,
  locationId: string,
  source: Source,
): Promise<TeamClockGateStatus> {
  assertSignedIn(load)

  const store = useTeamStore.getState()
  const teamMembers = preferAvailableTeamMembers(members, store.teamMembers)
  store.setTeamMembers(teamMembers)
  if (roles.length > 0) store.setJobRoles(roles)
  const gate = await ensureTeamSessionReady({ locationId, teamMembers })
  if (source === 'fresh') store.setLastSynced(new Date())

  const { jobRoles, currentSession } = useTeamStore.getState()
  queryClient.setQueryData(teamQueryKeys.members(), teamMembers)
  queryClient.setQueryData(teamQueryKeys.jobRoles(), jobRoles)
  queryClient.setQueryData(teamQueryKeys.currentSession(), currentSession)
  load.cachedData.teamMembers = teamMembers.length
  load.cachedData.jobRoles = jobRoles.length
  // A team has at least its owner. An empty copy was never loaded, and must not open the register without a PIN.
  load.readiness.team = source === 'fresh' || teamMembers.length > 0 ? source : 'missing'
  return gate
}
