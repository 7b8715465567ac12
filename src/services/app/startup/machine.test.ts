/*
 * Drives the start-up machine from sign-in through the choice of a location and the load to the
 * ready state, and on into resume, retry and sign-out. `follow` merges one change into the shared
 * `around` and hands the whole to the machine; `reach` waits for a state that comes after
 * asynchronous work. The tests play the loader's part: the machine stays at 'loading-data' until
 * they call `completeDataLoad`, with `prepareDataLoad` before it where policy or recovery matters.
 * Each test starts with a new owner, two locations and a new machine, but the stores are shared
 * and have to be emptied afterwards.
 */
import { failNext, goOnline, signInNewOwner } from '@test/owner-session'
import { LocationService } from '@/services/domain/location-service'
import { reportAppState } from '@/services/platform/device/app-state.node'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useRecoveryStore } from '@/store/useRecoveryStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { Location } from '@/types/location'
import type { AppInitState } from '@/types/startup'

import { loadPersistedPosPolicy, setLocationPosPolicyEnabled } from '@/services/app/pos-policy-service'
import { writeStartupCacheManifest } from './cache'
import { createStartupMachine, type StartupMachine, type StartupSurroundings } from './machine'

/**
 * The getter itself, not its result: each `locations()` reads the store as it is at that moment.
 */
const locations = useLocationStore.getState
const signOut = jest.fn(async () => true)

let userId: string
let harbour: Location
let market: Location
let machine: StartupMachine
let around: StartupSurroundings

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  userId = await signInNewOwner()
  harbour = await LocationService.createLocation({ name: 'Harbour' }, userId)
  market = await LocationService.createLocation({ name: 'Market' }, userId)
  signOut.mockClear()
  machine = createStartupMachine()
  // The machine is told of no user yet, although the backend client has a session already.
  // `signInVersion` 0 equals what a new finder has handled, so a later `follow({ userId })` counts
  // as a restored session, while version 1 counts as a fresh sign-in.
  around = {
    isAuthInitialized: true,
    userId: null,
    locationId: null,
    signInVersion: 0,
    isOnboarding: false,
    isFollowingLink: false,
    isOnline: true,
    loadingScreenActive: false,
    signOut,
    setForceOffline: () => undefined,
  }
  // Comes before `initializeApp`, which takes `setForceOffline` from the surroundings. The session
  // is not followed yet, because the core is not ready.
  machine.follow(around)
  await machine.initializeApp()
})
afterEach(async () => {
  await goOnline()
  locations().clearLocationData()
  useRecoveryStore.getState().clearDegradedMode()
  await supabase.auth.signOut({ scope: 'local' })
})

const now = () => machine.state.getState()
/**
 * Changes add up: after `follow({ userId })`, a `follow({ isOnline: false })` still carries the
 * user.
 */
const follow = (change: Partial<StartupSurroundings>) => machine.follow((around = { ...around, ...change }))

/**
 * Looks once right after subscribing, because the state may be there already. To wait for a second
 * 'loading-data', the machine must therefore have left the first one. A state that does not come
 * ends in the test's timeout.
 */
function reach(wanted: AppInitState): Promise<void> {
  return new Promise((resolve) => {
    const look = () => now().initState === wanted && resolve()
    machine.state.subscribe(look)
    look()
  })
}

/**
 * Brings a restored session to 'ready' at the given location. The load is reported as done without
 * `hydratedFromCache`, so no refresh is left pending.
 */
async function open(location: Location) {
  locations().setCurrentLocation(location)
  follow({ userId })
  await reach('loading-data')
  machine.completeDataLoad(true, { success: true })
}

// Location

test('whoever signs in chooses among several locations, once', async () => {
  // A remembered location does not spare the question after a fresh sign-in.
  locations().setCurrentLocation(market)
  follow({ userId, signInVersion: 1 })
  await reach('select-location')
  // Any change of surroundings follows the session again; that must not restart a choice in
  // progress, nor, further down, the load that comes after it.
  follow({ isOnline: false })
  expect(now().initState).toBe('select-location')
  machine.selectLocation(harbour)
  expect(now()).toMatchObject({ initState: 'loading-data', loadLocationId: harbour.id })
  expect(locations().currentLocation?.name).toBe('Harbour')
  follow({ isOnline: true })
  expect(now().initState).toBe('loading-data')
})

test.each([
  { why: 'a restored session goes on where it was', remember: () => market, loads: () => market, told: [] },
  {
    why: 'a location that is gone',
    // The owner's id serves as an id that no location has. The spread keeps `user_id`, so `decide`
    // takes the kiosk for this owner's own deleted location. Two others remain, so none is made
    // current, and the message gets its second wording, about the open tickets.
    remember: () => ({ ...market, id: userId, name: 'Kiosk' }),
    loads: null,
    told: [/^"Kiosk", .* Its open tickets are at another location now\.$/],
  },
])('$why', async ({ remember, loads, told }) => {
  locations().setCurrentLocation(remember())
  follow({ userId })
  await reach(loads ? 'loading-data' : 'select-location')
  expect(now().loadLocationId).toBe(loads?.().id ?? null)
  const { alerts } = alertQueue.getState()
  // Arrays must agree in length here, so the empty `told` of the first case also proves that no
  // alert was shown.
  expect(alerts).toMatchObject(told.map((message) => ({ message: expect.stringMatching(message) })))
  alertQueue.setState({ alerts: [] })
})

// `decide` returns 'fail' before it records sign-in 1 as handled. That is why the retry still
// asks, instead of treating the user as a restored session.
test('whoever signs in while the locations cannot be read is asked all the same', async () => {
  await failNext(userId, 'GET', 'pos_locations')
  follow({ userId, signInVersion: 1 })
  await reach('error')
  expect(locations().currentLocation).toBeNull()
  machine.retryInitialization()
  await reach('select-location')
})

test('the only location is taken without a question', async () => {
  // With one location left, `decide` falls back to `locations[0]`, though nothing was remembered.
  await LocationService.deleteLocation(market.id)
  follow({ userId, signInVersion: 1 })
  await reach('loading-data')
  expect(now().loadLocationId).toBe(harbour.id)
})

test('leaving the choice signs out; a refused sign-out returns to it', async () => {
  follow({ userId, signInVersion: 1 })
  await reach('select-location')
  signOut.mockResolvedValueOnce(false)
  const refused = machine.cancelLocationChoice()
  // `signOut` has set 'waiting-auth' and `isSigningOut` before its first wait, so a change that
  // arrives now starts nothing. Once the refusal is known, the chooser comes back.
  follow({ isOnline: false })
  expect(now().initState).toBe('waiting-auth')
  await refused
  expect(now().initState).toBe('select-location')
  await machine.cancelLocationChoice()
  expect(now().initState).toBe('waiting-auth')
})

test('a register with a catalog loads without an answer of the backend, and checks its location later', async () => {
  // The store plays the list the device had saved: it still holds both locations when the backend
  // has lost one.
  locations().setLocations([harbour, market])
  locations().setCurrentLocation(market)
  writeStartupCacheManifest(userId, market.id)
  await LocationService.deleteLocation(market.id)
  // The remaining location takes the deleted one's name, so the message has to tell the two apart:
  // "Market" is the deleted one, "Harbour · Market" the one that is left.
  const namesake = { name: 'Market', nickname: 'Harbour' }
  await supabase.from('pos_locations').update(namesake).eq('id', harbour.id).throwOnError()
  // Spied on after the set-up, whose own requests would otherwise count.
  const requests = jest.spyOn(globalThis, 'fetch')
  follow({ userId })
  await reach('loading-data')
  await machine.prepareDataLoad()
  expect(requests).not.toHaveBeenCalled()
  expect(now().loadLocationId).toBe(market.id)

  // The list was not read at the start, so finishing the load online also begins `checkLocation`.
  // The state turns 'ready' within this call, which lets the `reach` below wait for the second
  // load, the one for Harbour.
  machine.completeDataLoad(true, { success: true, hydratedFromCache: true })
  expect(now()).toMatchObject({ initState: 'ready', pendingRefreshPlanSource: 'startup-swr' })
  await reach('loading-data')
  expect(now().loadLocationId).toBe(harbour.id)
  const told =
    '"Market", where this register worked, was deleted on another one. The register is at "Harbour · Market" now.'
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Location Deleted', message: told }])
  alertQueue.setState({ alerts: [] })
})

// Session

test('a sign-out while the locations are read ends the start', async () => {
  follow({ userId, signInVersion: 1 })
  // The stored session has to go first: `followSignOut` looks it up, and ignores the missing user
  // while that session is still there.
  await supabase.auth.signOut({ scope: 'local' })
  follow({ userId: null })
  const states: string[] = []
  machine.state.subscribe(({ initState }) => states.push(initState))
  // A second read gives the first one time to end. Had its outcome still been carried out,
  // 'select-location' or another state would be in the list.
  await locations().loadLocations(userId)
  expect(new Set(states)).toEqual(new Set(['waiting-auth']))
})

test('only a session that the backend client has lost too ends the work', async () => {
  await setLocationPosPolicyEnabled({ userId, locationId: market.id, enabled: true })
  // Listens before `open`, since the verification may finish before a later listener is added.
  const verified = new Promise((resolve) => appEvents.on('pos_server_verification_complete', resolve))
  await open(market)
  await verified
  follow({ locationId: market.id })

  // The user is back before the lookup of the stored session has answered. It then finds that the
  // surroundings were replaced, and stops.
  follow({ userId: null })
  follow({ userId })
  expect(now().initState).toBe('ready')

  await supabase.auth.signOut({ scope: 'local' })
  // The location vanishes together with the user, as in a real sign-out. The machine has kept the
  // market's id from the earlier change and clears the policy with it.
  follow({ userId: null, locationId: null })
  await reach('waiting-auth')
  expect(now().loadedUserId).toBeNull()
  expect(usePosRuntimePolicyStore.getState()).toMatchObject({ hydrated: false, verification: null })
  expect(await loadPersistedPosPolicy(userId, market.id)).toMatchObject({ enabled: false })
})

test('a new owner fills in the profile first; a mailed link is followed first', async () => {
  follow({ userId, isOnboarding: true })
  expect(now()).toMatchObject({ initState: 'ready', loadedUserId: userId })
  follow({ isOnboarding: false })
  expect(now().initState).toBe('ready')

  // The link has to be open before the core is ready, hence another machine. `around` still
  // carries the user, so only the link holds the start back.
  machine = createStartupMachine()
  follow({ isFollowingLink: true })
  await machine.initializeApp()
  expect(now()).toMatchObject({ initState: 'waiting-auth', activeInitializationUserId: null })
  locations().setCurrentLocation(market)
  follow({ isFollowingLink: false })
  await reach('loading-data')
})

// Load

test('a failed load is told and can be repeated', async () => {
  locations().setCurrentLocation(market)
  follow({ userId })
  await reach('loading-data')
  machine.completeDataLoad(false, { success: false, error: 'No connection' })
  expect(now()).toMatchObject({ initState: 'error', error: 'No connection' })
  // The retry goes through the choice of location again, and finds the market as the current one.
  machine.retryInitialization()
  await reach('loading-data')
  expect(now()).toMatchObject({ error: null, retryCount: 1, loadLocationId: market.id })
})

test.each([
  { policy: 'on', enabled: true, mode: 'offline-restricted' },
  { policy: 'off', enabled: false, mode: 'online-verified' },
])('a register that opens from old data is $mode with its policy $policy', async ({ enabled, mode }) => {
  await setLocationPosPolicyEnabled({ userId, locationId: market.id, enabled })
  locations().setCurrentLocation(market)
  follow({ userId })
  await reach('loading-data')
  await machine.prepareDataLoad()
  // Without a `recoveryError` the recovery store gets the default message. Old data alone does not
  // restrict the register: that depends on the location's policy.
  machine.completeDataLoad(true, { success: true, degraded: true })
  expect(useRecoveryStore.getState()).toMatchObject({
    degraded: true,
    message: 'Using verified cached data while the POS reconnects.',
  })
  expect(usePosRuntimePolicyStore.getState().decision.mode).toBe(mode)
})

test('a long absence loads everything again, unless the session cannot be renewed', async () => {
  await open(market)
  const announced: boolean[] = []
  // Added after `open`, so the announcement of the first start is not in the list.
  const stop = appEvents.on('app_initialization_complete', (event) => announced.push(event.isResumeRecovery))
  machine.requestResumeLoad(async () => ({ success: true, mode: 'unified-initialization' }))
  expect(await machine.prepareDataLoad()).toMatchObject({ success: true })
  machine.completeDataLoad(true, { success: true, hydratedFromCache: true })
  expect(now()).toMatchObject({ initState: 'ready', pendingRefreshPlanSource: 'resume' })
  expect(announced).toEqual([true])
  stop()

  // Only the mode 'auth-recovery' signs out; another failure would just be handed back to the
  // caller.
  machine.requestResumeLoad(async () => ({ success: false, mode: 'auth-recovery', error: 'Expired' }))
  expect(await machine.prepareDataLoad()).toMatchObject({ success: false })
  expect(signOut).toHaveBeenCalledTimes(1)
  expect(now().initState).toBe('waiting-auth')
})

/**
 * Merely handed over: the tests below end before a load would call it.
 */
const recover = async () => null
const isPinValidated = () => useTeamStore.getState().teamPinValidated

test('a resume during a load follows it under the same cover, and asks for the PIN like any other', async () => {
  locations().setCurrentLocation(market)
  follow({ userId })
  await reach('loading-data')
  machine.requestResumeLoad(recover)
  machine.queueReconnect()
  // Set after the request, to show that a queued resume takes the PIN away when it starts.
  useTeamStore.getState().setTeamPinValidated(true)
  expect(now()).toMatchObject({ loadMode: 'startup', foregroundResumeQueued: true })

  // The queued resume takes the place of 'ready'. `retryCount` goes from 0 to 1 so that the cover
  // starts again, and the waiting reconnect is dropped because the resume load does its work.
  machine.completeDataLoad(true, { success: true })
  expect(now()).toMatchObject({ initState: 'loading-data', loadMode: 'resume', retryCount: 1 })
  expect(now()).toMatchObject({ foregroundResumeQueued: false, reconnectRecoveryQueued: false })
  expect(isPinValidated()).toBe(false)
})

test('a resume behind another cover waits until that is gone and the app is in the foreground', async () => {
  await open(market)
  useTeamStore.getState().setTeamPinValidated(true)
  follow({ loadingScreenActive: true })
  machine.requestResumeLoad(recover)
  reportAppState(false)
  // The cover is gone, but the app is in the background, so the queued resume goes on waiting.
  follow({ loadingScreenActive: false })
  expect(now().initState).toBe('ready')

  reportAppState(true)
  machine.replayQueuedResume()
  // The count stays at 0: this resume started from 'ready' and did not follow directly on another
  // load.
  expect(now()).toMatchObject({ initState: 'loading-data', loadMode: 'resume', retryCount: 0 })
  expect(isPinValidated()).toBe(false)
})

test('a resume at the location chooser is dropped', async () => {
  follow({ userId, signInVersion: 1 })
  await reach('select-location')
  // Not queued either, or it would load everything a second time after the choice.
  machine.requestResumeLoad(recover)
  expect(now()).toMatchObject({ initState: 'select-location', foregroundResumeQueued: false })
})

test('a new owner who returns after a long absence finds the wizard as it was', () => {
  follow({ userId, isOnboarding: true })
  // Returns before anything is stored or queued, so the wizard keeps what was typed.
  machine.requestResumeLoad(recover)
  expect(now()).toMatchObject({ initState: 'ready', foregroundResumeQueued: false })
})
