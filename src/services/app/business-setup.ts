import { decidePosPolicyAtReady, preparePosPolicy } from '@/services/app/pos-policy-service/checks'
import { createFirstLocation } from '@/services/domain/location-service/changes'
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
import { findSignedInUser } from '@/services/platform/sending'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { BusinessProfile } from '@/types/profile'
import { changesBetween } from '@/utils/changes'

// The steps of the profile wizard. Each can be repeated after a failure.

/** Every account has a profile from its sign-up on, but it is empty until the wizard is done. */
export const hasBusiness = (profile: BusinessProfile | null): boolean =>
  Boolean(profile?.username || profile?.business_name)

async function askForProfile(userId: string) {
  // Without a session the backend would answer that there is no row.
  if ((await findSignedInUser()) !== userId) return { data: null, error: new Error('User not authenticated') }
  return supabase.from('profiles').select('*').eq('id', userId).maybeSingle()
}

/** Throws when the profile cannot be read: an existing business would be overwritten as a new one. */
export async function readProfileForSetup(userId: string): Promise<BusinessProfile | null> {
  const asking = askForProfile(userId)
  const profile = await getProfile(userId)
  if (hasBusiness(profile)) return profile
  const { data, error } = await asking
  if (error) throw error
  return data
}

export interface BusinessSetup {
  profile: BusinessProfile
  /** Only for a new business. An existing one goes on at its current location. */
  locationId?: string
}

/** A start before the wizard may have created the owner's team member, with the name "Owner". */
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

/** Returns the id of the first location. */
async function foundBusiness(userId: string, record: ProfileChanges, ownerPasscode: string): Promise<string> {
  const [location] = await Promise.all([
    createFirstLocation(userId, record),
    makeOwner(userId, record, ownerPasscode),
  ])
  // A start before the wizard may have stored the owner on this device with a random PIN: this read replaces it.
  if ((await teamSyncService.getCachedTeamMembers()).length > 0) await teamService.getTeamMembers(location.id)
  // Last, since a new location makes the screens read its staff.
  const { setLocations, setCurrentLocation } = useLocationStore.getState()
  setLocations([location])
  setCurrentLocation(location)
  return location.id
}

interface Answers {
  /** The profile as the wizard found it. Of an existing business, only changes are saved. */
  stored: BusinessProfile | null
  record: ProfileChanges
  /** Set for a new business, which also gets its first location and its owner's team member. */
  ownerPasscode: string | null
}

export async function saveBusiness(
  userId: string,
  { stored, record, ownerPasscode }: Answers,
): Promise<BusinessSetup> {
  const changes = ownerPasscode === null ? changesBetween({ ...stored }, record).changed : record
  // The profile is saved before the PIN. If the app ends in between, this flag brings the wizard back.
  useAppStore.setState({ isFoundingBusiness: ownerPasscode !== null })
  const saved = await (ownerPasscode === null ? updateProfile : initializeNewUser)(userId, changes)
  if (!saved) throw new Error('Failed to update profile')
  const locationId = ownerPasscode === null ? undefined : await foundBusiness(userId, record, ownerPasscode)

  // Last: a complete profile in the store closes the wizard.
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

/** Runs beneath the cover, as in a start-up: a register without a first decision refuses every sale. */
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
