import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { LocationFallbackService } from '@/services/domain/location-fallback-service'
import { LocationService } from '@/services/domain/location-service'
import { DEFAULT_LOCATION_POS_POLICY } from '@/services/domain/pos-policy/evaluate'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { deviceEvents, type DeviceEvents } from '@/services/platform/events'
import { persistedStoreStorage } from '@/services/platform/kv-storage'
import { setForcedOfflineMode } from '@/services/platform/network-mock'
import { supabase } from '@/services/platform/supabase'
import type { Location } from '@/types/location'

import { useLocationStore } from './useLocationStore'
import { usePosRuntimePolicyStore } from './usePosRuntimePolicyStore'

const store = useLocationStore.getState
const inStore = () => ({
  current: store().currentLocation?.name,
  all: store().locations.map(({ name }) => name),
})
const aLocation = (name: string, is_default = false) => ({ id: name, name, is_default }) as Location
const [harbour, market, station] = [aLocation('Harbour'), aLocation('Market', true), aLocation('Station')]

const policy = usePosRuntimePolicyStore.getState()
const decide = (mode: 'online-verified' | 'offline-full') =>
  policy.setDecision({ mode, resumeAction: 'instant-resume', verificationAgeMs: 0, reason: 'online' })

let userId: string
beforeAll(async () => {
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
})
beforeEach(() => {
  jest.spyOn(console, 'log').mockImplementation()
  policy.setPolicyContext({ ...DEFAULT_LOCATION_POS_POLICY, enabled: true }, null)
  decide('online-verified')
})
afterEach(() => {
  jest.restoreAllMocks()
  setForcedOfflineMode(false)
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  store().clearLocationData()
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

test.each([
  { why: 'the default one', locations: [harbour, market], current: 'Market' },
  { why: 'the first, when none is the default', locations: [station, harbour], current: 'Station' },
  { why: 'none, when there are none', locations: [], current: undefined },
])('offline, a register without a location takes $why', async ({ locations, current }) => {
  store().setLocations(locations)
  setForcedOfflineMode(true)
  await store().loadLocations(userId)
  expect(inStore()).toEqual({ current, all: locations.map(({ name }) => name) })
  store().setCurrentLocation(null)
  expect((await store().initializeDefaultLocation(userId))?.name).toBe(current)
  expect(store()).toMatchObject({ isLoadingLocations: false, error: null })
})

test('online, the list is the backend’s and the location in use stays', async () => {
  expect(await store().initializeDefaultLocation(userId)).toMatchObject({ name: 'Main Location' })
  expect(inStore()).toEqual({ current: 'Main Location', all: ['Main Location'] })

  await LocationService.createLocation({ name: 'Kiosk' }, userId)
  store().setCurrentLocation(harbour)
  await store().loadLocations(userId)
  expect(inStore()).toEqual({ current: 'Harbour', all: ['Main Location', 'Kiosk'] })
  expect(await store().initializeDefaultLocation(userId)).toMatchObject({ name: 'Main Location' })
  expect(inStore()).toEqual({ current: 'Harbour', all: ['Harbour', 'Main Location'] })
})

test('a failed load changes nothing but the error', async () => {
  jest.spyOn(console, 'error').mockImplementation()
  store().setLocations([harbour])
  await store().loadLocations('no-user')
  expect(store()).toMatchObject({ error: 'Failed to load locations', isLoadingLocations: false })
  expect(await store().initializeDefaultLocation('no-user')).toBeNull()
  expect(store().error).toBe('Failed to initialize default location')
  expect(inStore()).toEqual({ current: undefined, all: ['Harbour'] })
})

test('an answer that arrives after the sign-out is dropped', async () => {
  const loads = [store().loadLocations(userId), store().initializeDefaultLocation(userId)]
  store().clearLocationData()
  await Promise.all(loads)
  expect(inStore()).toEqual({ current: undefined, all: [] })
  expect(store().isLoadingLocations).toBe(false)
})

test('a switch is announced once, until it has ended', async () => {
  const switches: DeviceEvents['location_switched'][] = []
  const stop = deviceEvents.on('location_switched', (event) => switches.push(event))
  store().setLocations([harbour, market, station])
  store().setCurrentLocation(harbour)

  await store().switchLocation('Harbour')
  await store().switchLocation('Nowhere')
  expect(store()).toMatchObject({ isSwitchingLocation: false, error: 'Location not found' })
  await store().switchLocation('Market')
  await store().switchLocation('Station')
  expect(store()).toMatchObject({ isSwitchingLocation: true, error: null, currentLocation: market })
  store().clearSwitchingState()
  await store().switchLocation('Station')
  stop()
  expect(switches).toEqual([
    {
      previousLocationId: 'Harbour',
      previousLocation: harbour,
      newLocationId: 'Market',
      newLocation: market,
    },
    {
      previousLocationId: 'Market',
      previousLocation: market,
      newLocationId: 'Station',
      newLocation: station,
    },
  ])
})

test('the policy may refuse a switch', async () => {
  store().setLocations([harbour, market])
  store().setCurrentLocation(harbour)
  decide('offline-full')
  await expect(store().switchLocation('Market')).rejects.toMatchObject({
    code: 'POS_ACTION_BLOCKED',
    action: 'location.switch',
  })
  expect(store()).toMatchObject({ currentLocation: harbour, isSwitchingLocation: false })
})

test('edits reach the current location too; without it the register moves to the default one', () => {
  for (const location of [harbour, station, market]) store().addLocation(location)
  store().setCurrentLocation(harbour)
  store().updateLocation('Harbour', { ...harbour, name: 'Quay' })
  expect(inStore()).toEqual({ current: 'Quay', all: ['Quay', 'Station', 'Market'] })
  store().removeLocation('Station')
  store().removeLocation('Harbour')
  expect(inStore()).toEqual({ current: 'Market', all: ['Market'] })
})

test('a restart brings back where the register works, and nothing else', async () => {
  store().setLocations([harbour, market])
  store().setCurrentLocation(harbour)
  store().setError('Location not found')
  const copy = (await persistedStoreStorage.getItem('dunox-location-storage'))!
  useLocationStore.setState(useLocationStore.getInitialState(), true)
  await persistedStoreStorage.setItem('dunox-location-storage', copy)
  await useLocationStore.persist.rehydrate()
  expect(inStore()).toEqual({ current: 'Harbour', all: ['Harbour', 'Market'] })
  expect(store()).toMatchObject({ error: null, isSwitchingLocation: false })
})

test('services scope their rows by the current location', () => {
  const { getCurrentLocationId, addLocationToData, addLocationToQuery, validateLocationAccess } =
    LocationFallbackService
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  jest.spyOn(console, 'error').mockImplementation()
  expect(getCurrentLocationId()).toBeNull()
  expect(addLocationToQuery({ name: 'Tea' })).toEqual({ name: 'Tea' })
  expect(warn).toHaveBeenCalledWith('[LocationFallback] No location available for query')
  expect(() => addLocationToData({ name: 'Tea' })).toThrow(
    'No location selected. Please select a location first.',
  )

  store().setCurrentLocation(harbour)
  expect(addLocationToData({ name: 'Tea' })).toEqual({ name: 'Tea', location_id: 'Harbour' })
  expect(addLocationToQuery({ location_id: null })).toEqual({ location_id: null })
  expect(validateLocationAccess({ location_id: 'Harbour' })).toBe(true)
  expect(validateLocationAccess({ location_id: 'Harbour' }, 'Market')).toBe(false)
})
