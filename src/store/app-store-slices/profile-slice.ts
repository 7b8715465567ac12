/*
 * Keeps the business profile together with its loading status, its error and the currency that
 * follows from its country. Profile and currency are written in one `set`, so a reader does not
 * meet a new profile with the old symbol. Setting a profile or an error leaves the onboarding
 * flags as they are, while clearing the profile resets them too.
 */
import type { StateCreator } from 'zustand'
import { countries } from '@/constants/countries'
import type { BusinessProfile } from '@/types/profile'
import { DEFAULT_CURRENCY_CODE, DEFAULT_CURRENCY_SYMBOL } from '@/utils/money'

export type ProfileLoadingStatus = 'idle' | 'loading' | 'success' | 'error'

export interface ProfileSlice {
  userProfile: BusinessProfile | null
  profileLoadingStatus: ProfileLoadingStatus
  profileError: string | null
  /** ISO 4217, of the profile's country. */
  currencyCode: string
  currencySymbol: string
  /** The profile wizard has been finished. */
  hasCompletedOnboarding: boolean
  /** The profile wizard is saving. */
  isOnboardingLoading: boolean
  /** A new business has begun to be saved, and its owner's PIN is not stored yet. Outlives a restart. */
  isFoundingBusiness: boolean

  setUserProfile(profile: BusinessProfile | null): void
  setProfileLoadingStatus(status: ProfileLoadingStatus): void
  setProfileError(error: string | null): void
  setHasCompletedOnboarding(completed: boolean): void
  setIsOnboardingLoading(loading: boolean): void
  clearUserProfile(): void
}

/**
 * Ids are compared exactly: 'TZ' finds TZS, while 'tz', a null country or a null profile finds
 * nothing and gives the default pair.
 */
function currencyOf(profile: BusinessProfile | null) {
  const country = countries.find(({ id }) => id === profile?.country_id)
  return {
    currencyCode: country?.currency_code ?? DEFAULT_CURRENCY_CODE,
    currencySymbol: country?.currency_symbol ?? DEFAULT_CURRENCY_SYMBOL,
  }
}

/**
 * Spread wherever the profile is dropped, so that the currency falls back with it. It carries no
 * status, so each place that spreads it sets its own.
 */
const noProfile = { userProfile: null, profileError: null, ...currencyOf(null) }

export const createProfileSlice: StateCreator<ProfileSlice> = (set) => ({
  ...noProfile,
  profileLoadingStatus: 'idle',
  hasCompletedOnboarding: false,
  isOnboardingLoading: false,
  isFoundingBusiness: false,

  // A null profile counts as 'idle', not as an error.
  setUserProfile: (profile) =>
    set({
      userProfile: profile,
      profileLoadingStatus: profile ? 'success' : 'idle',
      profileError: null,
      ...currencyOf(profile),
    }),
  setProfileLoadingStatus: (profileLoadingStatus) => set({ profileLoadingStatus }),
  // The spread has to come first: its null `profileError` would otherwise wipe out the message.
  setProfileError: (profileError) => set({ ...noProfile, profileLoadingStatus: 'error', profileError }),
  setHasCompletedOnboarding: (hasCompletedOnboarding) => set({ hasCompletedOnboarding }),
  setIsOnboardingLoading: (isOnboardingLoading) => set({ isOnboardingLoading }),
  clearUserProfile: () =>
    set({
      ...noProfile,
      profileLoadingStatus: 'idle',
      hasCompletedOnboarding: false,
      isOnboardingLoading: false,
      isFoundingBusiness: false,
    }),
})
