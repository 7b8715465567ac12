/*
 * Opens the app's route tree around the real AuthGatedStack and checks which screen a user lands
 * on: the register, the profile wizard or the loading state. Each test puts the app store into a
 * state, calls open and reads the text on the screen. The screens are single texts, so the text
 * found tells which route won. The store and the query client are shared by all tests, which is
 * why they are reset or cleared around them.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { act, screen } from '@testing-library/react-native'
import { router, Slot } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'
import { Text } from 'react-native'

import { StartupTransitionProvider } from '@/components/startup/StartupTransitionProvider'
import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { POSCartContext } from '@/hooks/usePOSCart'
import { createCart } from '@/services/domain/cart/cart-store'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { insertRecord } from '@/services/platform/database/records'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { appEvents } from '@/services/platform/events'
import { NetworkProvider } from '@/services/platform/network-handler'
import { queryClient } from '@/services/platform/query-client'
import { useAppStore } from '@/store/useAppStore'
import type { BusinessProfile } from '@/types/profile'

import { AuthGatedStack } from './AuthGatedStack'
import { CardsStack } from './CardsStack'
import { ModalsLayout } from './ModalsLayout'

/**
 * Counts as a complete profile; the tests make it incomplete by setting its username to null.
 */
const complete = {
  id: 'owner',
  username: 'Olive',
  mobile_number: '712345678',
  business_name: 'Olive Kitchen',
  business_type: 'Restaurant',
  location_type: 'Mobile location',
  country_id: 'TZ',
} as BusinessProfile

/**
 * Pass null to open the app signed out. User and session are then both missing, as the gate takes
 * the user's id only when there is a session.
 */
function open(userId: string | null = 'owner') {
  const auth = userId ? { user: { id: userId }, session: {} } : { user: null, session: null }
  // Made outside the wrapper component, so that a new render of it keeps the same cart.
  const cart = createCart()
  const Around = ({ children }: { children: ReactNode }) => (
    <AuthContext value={auth as AuthContextValue}>
      <QueryClientProvider client={queryClient}>
        <NetworkProvider>
          <POSCartContext value={cart}>
            <StartupTransitionProvider>{children}</StartupTransitionProvider>
          </POSCartContext>
        </NetworkProvider>
      </QueryClientProvider>
    </AuthContext>
  )
  const routes = {
    '(auth)/_layout': AuthGatedStack,
    '(auth)/(tabs)/_layout': () => <Slot />,
    '(auth)/(tabs)/index': () => <Text>Register</Text>,
    '(auth)/complete-profile': () => <Text>Profile wizard</Text>,
    // Folders that hold nothing but their layout must not get in the way.
    '(auth)/(modals)/_layout': ModalsLayout,
    '(auth)/(features)/_layout': CardsStack,
  }
  renderRouter(routes, { initialUrl: '/', wrapper: Around })
}

afterAll(() => queryClient.clear())

beforeEach(() => {
  // The second argument replaces the whole state instead of merging into it, so flags set by one
  // test do not reach the next.
  useAppStore.setState(useAppStore.getInitialState(), true)
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  updateCurrentUserId('owner')
})

// The second and fourth cases fix which rule wins: a business still being founded gets the wizard
// despite a complete profile, and a save in progress keeps the register open despite a missing
// name. The last case has no profile in the store at all and still needs no read.
test.each([
  { why: 'is complete', state: { userProfile: complete }, text: 'Register' },
  {
    why: 'was saved, but not yet the PIN',
    state: { userProfile: complete, isFoundingBusiness: true },
    text: 'Profile wizard',
  },
  { why: 'lacks a name', state: { userProfile: { ...complete, username: null } }, text: 'Profile wizard' },
  {
    why: 'is being saved by the wizard',
    state: { userProfile: { ...complete, username: null }, isOnboardingLoading: true },
    text: 'Register',
  },
  { why: 'has been completed once', state: { hasCompletedOnboarding: true }, text: 'Register' },
])('a business whose profile $why starts with: $text', ({ state, text }) => {
  useAppStore.setState(state)
  open()
  expect(screen.getByText(text)).toBeVisible()
})

test('a profile that is not loaded yet is read first', async () => {
  open()
  expect(screen.getByLabelText('Loading')).toBeVisible()
  await screen.findByText('Profile wizard')
  // The gate remembers the profile it found in its own state, so it has to be mounted anew to read
  // again.
  screen.unmount()

  // The record's id is that of the signed-in user; the second read finds it, where the first found
  // nothing and led to the wizard.
  await insertRecord('profiles', { ...complete })
  open()
  expect(screen.getByLabelText('Loading')).toBeVisible()
  await screen.findByText('Register')
})

test('the wizard is over when it says so', () => {
  useAppStore.setState({ userProfile: { ...complete, username: null } })
  open()
  // Sent after open, because the mounted gate is what listens for it. The username is still
  // missing, so without this event the move to the tabs would be turned back to the wizard.
  act(() => appEvents.emit('profile_updated', { completedOnboarding: true, timestamp: 0 }))
  act(() => router.replace('/(auth)/(tabs)'))
  expect(screen.getByText('Register')).toBeVisible()
})

test('nobody is asked for a profile while signed out', () => {
  // Without a user id the gate has nothing to read, so the register is there at once, with no
  // loading state before it.
  open(null)
  expect(screen.getByText('Register')).toBeVisible()
})
