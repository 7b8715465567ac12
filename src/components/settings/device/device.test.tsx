import { act, screen } from '@testing-library/react-native'

import { reportDeviceFacts } from '@/services/platform/device/device-facts.node'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { answerInstead, aRefusal } from '@test/answer-instead'
import { goOffline, goOnline } from '@test/owner-session'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { DeviceInfoScreen } from '../DeviceInfoScreen'
import { HardwareScreen } from '../HardwareScreen'

const texts = (pattern: RegExp) => screen.queryAllByText(pattern).map(({ props }) => props.children)

beforeAll(async () => {
  await signInToShop({ business_name: 'Mama Ntilie' })
  reportDeviceFacts({
    uniqueId: 'a1b2',
    deviceName: 'Till 1',
    manufacturer: 'Acme',
    model: 'T10',
    osName: 'Android',
    osVersion: '13',
    appVersion: '2.0.0',
    appBuild: '7',
    connectionType: 'ethernet',
    ipAddress: '10.0.4.7',
    subnetMask: '255.255.0.0',
  })
})
afterEach(() => act(goOnline))

test('the hardware screen leads to the details and to the printers', async () => {
  const { router } = await renderScreen(<HardwareScreen />)
  await press('Till 1, Acme T10')
  expect(router.navigate).toHaveBeenCalledWith('/(auth)/(modals)/device-info')
  await press('Printer Settings')
  expect(await screen.findByRole('header', { name: 'Thermal Printers' })).toBeTruthy()
})

test('the details are those of the device and the business', async () => {
  await renderScreen(<DeviceInfoScreen />)
  for (const text of ['Till 1', 'Mama Ntilie', 'a1b2', 'Dunox 2.0.0 (7)', 'Acme T10', 'Android 13']) {
    expect(await screen.findByText(text)).toBeTruthy()
  }
})

test.each([
  { why: 'all is well', arrange: () => {}, says: ['Ethernet', 'Connected', 'Connected', 'Connected'] },
  {
    why: 'the backend is down',
    arrange: () => answerInstead({ 'GET /auth/v1/settings': aRefusal('Paused', 503) }),
    says: ['Ethernet', 'Connected', 'Connected', 'No access'],
  },
  {
    why: 'the internet is not confirmed',
    arrange: () => reportNetworkState({ isConnected: true, isInternetReachable: null }),
    says: ['Offline', 'No connection', 'Connected', 'Connected'],
  },
  {
    why: 'offline',
    arrange: goOffline,
    says: ['Offline', 'No connection', 'No IP address', 'Critical issues', 'No access'],
  },
])('the connectivity report when $why', async ({ arrange, says }) => {
  await renderScreen(<HardwareScreen />)
  act(() => void arrange())
  await press('Dunox Readers')
  await screen.findByText(/^Test completed .+ at /)
  expect(texts(/^(Ethernet|Offline|Connected|Critical issues|No .+)$/)).toEqual(says)
  expect(new Set(texts(/^\d+(\.\d+){3}$/))).toEqual(new Set(['10.0.4.7', '255.255.0.0']))
})
