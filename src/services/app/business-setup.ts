import { decidePosPolicyAtReady, preparePosPolicy } from '@/services/app/pos-policy-service/checks'
import { foundFirstLocation } from '@/services/domain/location-service/changes'
import {
  getProfile,
  initializeNewUser,
  type ProfileChanges,
  updateProfile,
} from '@/services/domain/profile-service'
import { teamService } from '@/services/domain/team-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { findSignedInUser } from '@/services/platform/push-pending'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { BusinessProfile } from '@/types/profile'
import { changesBetween } from '@/utils/changes'

// The steps of the profile wizard. Each can be repeated after a failure.

/** Every account has a row from its sign-up on, empty at first. */
export const hasBusiness = (profile: BusinessProfile | null): boolean =>
  Boolean(profile?.username || profile?.business_name)

async function askForProfile(userId: string) {
  // Without a session the backend would answer that there is no row.
  if ((await findSignedInUser()) !== userId) return { data: null, error: new Error('User not authenticated') }
  return supabase.from('profiles').select('*').eq('id', userId).maybeSingle()
}

/** Throws unless it is known: a business that could not be read would be overwritten as a new one. */
export async function readProfileForSetup(userId: string): Promise<BusinessProfile | null> {
  const asking = askForProfile(userId)
  const known = await getProfile(userId)
  if (hasBusiness(known)) return known
  const { data, error } = await asking
  if (error) throw error
  return data
}

export interface BusinessSetup {
  profile: BusinessProfile
  /** Of a new business; another goes on at its current location. */
  locationId?: string
}

/** A start before the wizard has made a member who is called "Owner". */
async function nameOwner(userId: string, username?: string | null): Promise<void> {
  if (!username?.trim()) return
  const owner = { business_owner_id: userId, user_id: userId }
  const changes = { preferred_name: username.trim() }
  await supabase.from('team_members').update(changes).match(owner).throwOnError()
}

async function makeOwner(userId: string, { username }: ProfileChanges, passcode: string): Promise<void> {
  if (!(await teamService.ensureOwnerTeamMember(passcode))) {
    throw new Error('Failed to create your owner team profile. Please check your connection and try again.')
  }
  await nameOwner(userId, username)
}

/** Gives the id of the first location. */
async function foundBusiness(userId: string, record: ProfileChanges, ownerPasscode: string): Promise<string> {
  const [location] = await Promise.all([
    foundFirstLocation(userId, record),
    makeOwner(userId, record, ownerPasscode),
  ])
  // A start before the wizard has left the owner on this device with a random PIN, and the load would keep that.
  if ((await teamSyncService.getCachedTeamMembers()).length > 0) await teamService.getTeamMembers(location.id)
  // Only now: what is read for a location includes its staff.
  const { setLocations, setCurrentLocation } = useLocationStore.getState()
  setLocations([location])
  setCurrentLocation(location)
  return location.id
}

interface Answers {
  /** As the wizard found it. Of a business that exists, only what was changed since is written. */
  stored: BusinessProfile | null
  record: ProfileChanges
  /** Makes it a new business, which also gets its location and its owner's team member. */
  ownerPasscode: string | null
}

export async function saveBusiness(
  userId: string,
  { stored, record, ownerPasscode }: Answers,
): Promise<BusinessSetup> {
  const changes = ownerPasscode === null ? changesBetween({ ...stored }, record).changed : record
  // The profile goes first. A restart right after it would open a register whose owner has a PIN that nobody chose.
  useAppStore.setState({ isFoundingBusiness: ownerPasscode !== null })
  const saved = await (ownerPasscode === null ? updateProfile : initializeNewUser)(userId, changes)
  if (!saved) throw new Error('Failed to update profile')
  const locationId = ownerPasscode === null ? undefined : await foundBusiness(userId, record, ownerPasscode)

  // Only now: a complete profile in the store is what lets the user past the wizard.
  const now = new Date().toISOString()
  const stamps = { created_at: saved.created_at ?? now, updated_at: now }
  const profile = { ...stored, ...saved, ...changes, ...stamps, id: userId } as BusinessProfile
  useAppStore.getState().setUserProfile(profile)
  useAppStore.setState({ isFoundingBusiness: false })
  queryClient.setQueryData(['profile', userId], profile)
  return { profile, locationId }
}

/** The wizard loads the register's data itself: meanwhile the start-up begins no load of its own. */
export function beginSetupLoad({ profile }: BusinessSetup): void {
  useAppStore.getState().setIsOnboardingLoading(true)
  const flags = { completedOnboarding: false, onboardingLoading: true }
  appEvents.emit('profile_updated', { timestamp: Date.now(), profile, ...flags })
}

/** Runs beneath the cover, in place of the start-up: until its first decision a register refuses every sale. */
export async function decideSetupPolicy({ profile, locationId }: BusinessSetup): Promise<void> {
  const scene = { userId: profile.id, isOnline: await mayBeOnline(), initState: 'ready' } as const
  await preparePosPolicy({ userId: profile.id, locationId })
  void decidePosPolicyAtReady(scene, false)
}

export const abandonSetupLoad = (): void => useAppStore.getState().setIsOnboardingLoading(false)

export function finishSetup({ profile }: BusinessSetup): void {
  const { setIsOnboardingLoading, setHasCompletedOnboarding } = useAppStore.getState()
  setIsOnboardingLoading(false)
  setHasCompletedOnboarding(true)
  appEvents.emit('profile_updated', { timestamp: Date.now(), profile, completedOnboarding: true })
  appEvents.emit('app_initialization_complete', {
    userId: profile.id,
    timestamp: Date.now(),
    isResumeRecovery: false,
  })
}
