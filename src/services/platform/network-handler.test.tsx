import { act, renderHook } from '@testing-library/react-native'

import { reportNetworkState } from './device/network-state.node'
import { deviceEvents } from './events'
import { initNetworkMonitoring, NetworkProvider, useNetwork } from './network-handler'
import { isForcedOfflineModeEnabled } from './network-mock'

const online = { isConnected: true, isInternetReachable: true }
const unprobed = { isConnected: true, isInternetReachable: null }
const unreachable = { isConnected: true, isInternetReachable: false }
const offline = { isConnected: false, isInternetReachable: false }

beforeEach(() => jest.spyOn(console, 'log').mockImplementation())
afterEach(() => {
  reportNetworkState(online)
  jest.restoreAllMocks()
})

test.each([
  { why: 'starting online is no reconnect', states: [online, online], events: 0 },
  { why: 'offline then online', states: [online, offline, online, online], events: 1 },
  { why: 'starting offline', states: [offline, online], events: 1 },
  { why: 'connected and not yet probed counts as online', states: [offline, unprobed, online], events: 1 },
  { why: 'connected without the internet is offline', states: [unreachable, online], events: 1 },
  { why: 'offline alone', states: [online, offline], events: 0 },
])('recovery is asked for $events times: $why', async ({ states: [first, ...later], events }) => {
  reportNetworkState(first!)
  const listener = jest.fn()
  const stopListening = deviceEvents.on('app_reconnect_recovery_requested', listener)
  const stop = initNetworkMonitoring()
  await null
  later.forEach(reportNetworkState)
  expect(listener).toHaveBeenCalledTimes(events)
  stop()
  stopListening()
})

test('a loss of the network told before the first answer arrives is not forgotten', async () => {
  const listener = jest.fn()
  const stopListening = deviceEvents.on('app_reconnect_recovery_requested', listener)
  const stop = initNetworkMonitoring() // asks while online, and is answered after the next line
  reportNetworkState(offline)
  await new Promise(process.nextTick)
  reportNetworkState(online)
  expect(listener).toHaveBeenCalledTimes(1)
  stop()
  stopListening()
})

test('screens see the network, or none while offline mode is forced', async () => {
  const { result, unmount } = await renderHook(useNetwork, { wrapper: NetworkProvider })
  expect(result.current).toMatchObject({ ...online, forceOffline: false })

  act(() => reportNetworkState(unprobed))
  expect(result.current).toMatchObject(unprobed)

  act(() => result.current.setForceOffline(true))
  const before = result.current.lastOnlineAt
  act(() => reportNetworkState(online))
  expect(result.current).toMatchObject(offline)
  expect(result.current.lastOnlineAt).not.toBe(before)
  expect(isForcedOfflineModeEnabled()).toBe(true)

  act(() => result.current.setForceOffline(false))
  expect(result.current).toMatchObject(online)
  expect(isForcedOfflineModeEnabled()).toBe(false)
  unmount()
})

test('outside the provider the network counts as there', () => {
  expect(renderHook(useNetwork).result.current).toMatchObject(online)
})
