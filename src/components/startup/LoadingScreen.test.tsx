/*
 * Runs the real loading screen and transition provider against a seeded local database, with the
 * network reported as down. `show` mounts the cover together with `Observer`, which copies the
 * transition context into a variable, so that tests can read the phase and play the part of the
 * sale screen. The tests follow a load through handoff, refusal, retry and timeout, and judge it
 * mainly by what `onComplete` receives and how often.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import type { User } from '@supabase/supabase-js'
import { useLayoutEffect } from 'react'

import { aSnapshot } from '@test/catalog'
import { type StartupTransition, useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { queryClient } from '@/services/platform/query-client'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { Location } from '@/types/location'

import { LoadingScreen } from './LoadingScreen'
import { StartupTransitionProvider } from './StartupTransitionProvider'
import type { CoveredLoad } from './useCoveredLoad'

const userId = '00000000-0000-4000-8000-000000000001'
const locationId = '00000000-0000-4000-8000-000000000002'

let transition: StartupTransition
function Observer() {
  const current = useStartupTransition()
  // Has no dependency list, so it runs after each commit of `Observer` and `transition` holds the
  // context last rendered. Read it anew after an update; a copy kept in a test goes stale.
  useLayoutEffect(() => {
    transition = current
  })
  return null
}

const onComplete = jest.fn()

/**
 * `load` is spread last, so a test can override the user, the location or `onComplete`.
 */
const show = (load: Partial<CoveredLoad> & { retryCount?: number } = {}) =>
  render(
    <StartupTransitionProvider>
      <LoadingScreen userId={userId} locationId={locationId} onComplete={onComplete} {...load} />
      <Observer />
    </StartupTransitionProvider>,
  )

/**
 * A preparation that stays pending. It holds the load at its first step, or forces the time limit
 * to decide.
 */
const never = () => new Promise<undefined>(() => undefined)

// Seeds once for all the tests, which therefore share the rows and the stores. The network is
// reported as down before anything else, so the loads have to make do with what is written here.
beforeAll(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  // A device that was loaded before, without a network
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  useAuthStore.getState().setUser({ id: userId } as User)
  useLocationStore.setState({ currentLocation: { id: locationId } as Location })
  const unit = { id: 'kg', name: 'Kilogram', abbreviation: 'kg', is_system: true, is_active: true }
  // The snapshot carries the same user and location as `show` passes; a load for another pair
  // would not be covered by this seeding.
  await commitCatalogSnapshot(aSnapshot({ userId, locationId, units: [{ ...unit, user_id: userId }] }))
  await writeTransaction(async (tx) => {
    await insertRows(tx, 'profiles', [{ id: userId, business_name: 'Mama Asha' }])
    const owner = { id: 'asha', user_id: userId, business_owner_id: userId, preferred_name: 'Asha' }
    await insertRows(tx, 'offline_team_members', [owner])
  })
})
afterEach(() => onComplete.mockClear())
// Its timers would keep the process.
afterAll(() => queryClient.clear())

test('the cover stays until the sale screen beneath it has drawn itself', async () => {
  const onReadyForHandoff = jest.fn()
  show({ onReadyForHandoff })
  expect(transition.loadingScreenActive).toBe(true)
  // The handoff has two halves. The load reports its data ready and the phase becomes
  // `mounting-pos`, but completion is held back until `markPosReady` is called, which here only
  // the test does.
  await waitFor(() => expect(onReadyForHandoff).toHaveBeenCalled())
  expect(transition.phase).toBe('mounting-pos')
  expect(onComplete).not.toHaveBeenCalled()
  act(() => transition.markPosReady())
  await waitFor(() => expect(onComplete).toHaveBeenCalledTimes(1))
  expect(onComplete).toHaveBeenCalledWith(true, expect.objectContaining({ hydratedFromCache: true }))
})

// The first cover is held in preparation to catch its opening text. The second runs freely and
// gets as far as the cached data.
test('the cover says what it waits for', async () => {
  const { unmount } = show({ beforeLoad: never })
  screen.getByText('Initializing...')
  unmount()
  show()
  await screen.findByText('Cached data ready')
})

// No `failureMode` is given, so the failure goes to `onComplete` and is not kept on the cover for
// a retry.
test('a refused preparation is told to the host, once', async () => {
  show({ beforeLoad: async () => ({ success: false }) })
  await waitFor(() => expect(onComplete).toHaveBeenCalledTimes(1))
  expect(onComplete).toHaveBeenCalledWith(false, {
    success: false,
    error: 'Initialization preparation failed',
  })
})

test('a cover that deals with failures itself shows them and tries again', async () => {
  // Only the first call rejects. After Retry the mock returns undefined, which lets the load go
  // ahead, so the second attempt succeeds.
  const beforeLoad = jest.fn().mockRejectedValueOnce(new Error('The session has ended'))
  // `skipPosHandoff` lets the load complete although nobody calls `markPosReady`. A `retryCount`
  // of 2 means two earlier tries, hence `Attempt #3`.
  show({ beforeLoad, failureMode: 'retry', skipPosHandoff: true, retryCount: 2 })
  await screen.findByText('The session has ended')
  screen.getByText('Attempt #3')
  expect(onComplete).not.toHaveBeenCalled()
  fireEvent.press(screen.getByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(onComplete).toHaveBeenCalledWith(true, expect.anything()))
})

test('when its time is up, a load gives way to the data on the device', async () => {
  const late = jest.fn()
  // Keeps the resolver in `late`, so that the test can finish the preparation after the 20 ms
  // limit has already completed the load from the cache.
  const beforeLoad = () =>
    new Promise<undefined>((resolve) => late.mockImplementation(() => resolve(undefined)))
  show({ beforeLoad, timeoutMs: 20, canUseCachedFallback: async () => true })
  await waitFor(() => expect(onComplete).toHaveBeenCalledTimes(1))
  expect(onComplete).toHaveBeenCalledWith(true, expect.objectContaining({ degraded: true }))
  // The overtaken load now goes on, and its result must be dropped: a second `onComplete` would
  // tell the host twice about one load.
  await act(async () => late())
  expect(onComplete).toHaveBeenCalledTimes(1)
})

// The same time limit without a usable cache. In `retry` mode the cover keeps the failure and
// shows it, and the host hears nothing.
test('without such data it says so', async () => {
  show({ beforeLoad: never, failureMode: 'retry', timeoutMs: 20, canUseCachedFallback: async () => false })
  await screen.findByText('Recovery took too long. Check your connection and try again.')
  expect(onComplete).not.toHaveBeenCalled()
})

test('one cover going leaves the other up', () => {
  const other = <LoadingScreen onComplete={onComplete} />
  const { rerender } = render(
    <StartupTransitionProvider>
      <LoadingScreen onComplete={onComplete} />
      {other}
      <Observer />
    </StartupTransitionProvider>,
  )
  // The `null` holds the first cover's place among the children, so the second keeps its position
  // and is not remounted. The flag thus stays true because one cover is still up, not because a
  // new one has just appeared.
  rerender(
    <StartupTransitionProvider>
      {null}
      {other}
      <Observer />
    </StartupTransitionProvider>,
  )
  expect(transition.loadingScreenActive).toBe(true)
})
