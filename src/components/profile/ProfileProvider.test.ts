import { signInNewOwner } from '@test/owner-session'

import type { User } from '@supabase/supabase-js'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { useProfile } from '@/hooks/useProfile'
import { updateProfile } from '@/services/domain/profile-service'
import { appEvents } from '@/services/platform/events'
import { useAppStore } from '@/store/useAppStore'
import type { BusinessProfile } from '@/types/profile'

import { ProfileProvider } from './ProfileProvider'

const timestamp = Date.now()
const finishStartup = (userId: string) =>
  act(async () =>
    appEvents.emit('app_initialization_complete', { timestamp, userId, isResumeRecovery: false }),
  )

let user: User | null
const signIn = (id: string) => (user = { id } as User)
function signOut() {
  user = null
  useAppStore.getState().clearUserProfile()
}

const open = () =>
  renderHook(useProfile, {
    wrapper: ({ children }: { children: ReactNode }) =>
      createElement(
        AuthContext,
        { value: { user, initialized: true } as AuthContextValue },
        createElement(ProfileProvider, null, children),
      ),
  })

/** Lets everything finish that is still under way. */
const settle = () => act(() => new Promise((resolve) => setImmediate(resolve)))

let ownerId: string
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  ownerId = await signInNewOwner()
  await updateProfile(ownerId, { username: 'Asha', business_name: 'Asha Foods', country_id: 'TZ' })
  signOut()
  signIn(ownerId)
})

test('a profile that the start-up has not brought is loaded after it, for each sign-in anew', async () => {
  const { result, rerender } = open()
  await settle()
  expect(result.current).toMatchObject({ profile: null, loading: true })
  await finishStartup(ownerId)
  await waitFor(() => expect(result.current.loading).toBe(false))
  expect(result.current.profile).toMatchObject({ business_name: 'Asha Foods' })
  expect(useAppStore.getState().currencyCode).toBe('TZS')

  signOut()
  rerender({})
  signIn(ownerId)
  rerender({})
  await settle()
  expect(useAppStore.getState().profileLoadingStatus).toBe('idle')
})

test('a change is stored and seen at once', async () => {
  const { result } = open()
  let isSaved = false
  await act(async () => (isSaved = await result.current.updateUserProfile({ country_id: 'KE' })))
  expect(isSaved).toBe(true)
  expect(result.current.profile).toMatchObject({ business_name: 'Asha Foods', country_id: 'KE' })
})

test('what the profile wizard has saved is taken as it is', async () => {
  const { result } = open()
  const profile = { id: ownerId, business_name: 'Asha Cafe' } as BusinessProfile
  await act(async () => appEvents.emit('profile_updated', { timestamp, profile, onboardingLoading: true }))
  expect(result.current).toMatchObject({ profile, loading: false })
  await act(async () => appEvents.emit('profile_updated', { timestamp }))
  await waitFor(() => expect(result.current.profile).toMatchObject({ business_name: 'Asha Foods' }))
})

test('an answer that comes after the sign-out is dropped', async () => {
  const { result, rerender } = open()
  let loading = Promise.resolve()
  act(() => void (loading = result.current.refreshProfile()))
  signOut()
  rerender({})
  await act(() => loading)
  expect(useAppStore.getState()).toMatchObject({ userProfile: null, currencyCode: 'USD' })
})
