import { act, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'

import { setLocationPosPolicyEnabled } from '@/services/app/pos-policy-service'
import { runServerVerification } from '@/services/app/pos-policy-service/checks'
import { deviceEvents } from '@/services/platform/events'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosDeviceSettingsStore } from '@/store/usePosDeviceSettingsStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

import { PosPolicySettingsScreen } from './PosPolicySettingsScreen'

const SWITCH = 'Market Street POS security and offline policy'
let shop: Shop
const show = () => renderScreen(<PosPolicySettingsScreen />)
const theSwitch = () => screen.findByRole('switch', { name: SWITCH })

/** As often as a request is tried. */
async function failTimes(method: string, times: number, status?: 'drop') {
  for (let count = 0; count < times; count++)
    await failNext(shop.userId, method, 'location_pos_policies', status)
}

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  const policy = await setLocationPosPolicyEnabled({ ...shop, enabled: true })
  usePosRuntimePolicyStore.getState().setPolicyContext(policy, null)
})
afterEach(goOnline)

test('the policy changes only when that is confirmed and stored', async () => {
  const heard = jest.fn()
  const stop = deviceEvents.on('pos_policy_updated', heard)
  await show()
  await press(SWITCH, 'switch')
  expect((await answerAlert('Cancel')).title).toBe('Disable enterprise POS policy?')

  await failTimes('POST', 3)
  await press(SWITCH, 'switch')
  await answerAlert('Disable')
  await waitFor(() => expect(screen.UNSAFE_queryAllByProps({ role: 'alert' }).length).not.toBe(0))
  expect(await theSwitch()).toBeChecked()
  expect(heard).not.toHaveBeenCalled()

  await press(SWITCH, 'switch')
  await answerAlert('Disable')
  await screen.findByText('OFF')
  expect(screen.getAllByText('No limit')).toHaveLength(2)
  expect(await shop.read('location_pos_policies')).toMatchObject([{ enabled: false }])
  expect(usePosRuntimePolicyStore.getState().policy.enabled).toBe(false)
  expect(heard.mock.calls).toMatchObject([
    [{ locationId: shop.locationId, enabled: false, policyVersion: 2 }],
  ])
  stop()
})

test('an open screen follows what another register changes', async () => {
  await show()
  expect(await theSwitch()).toBeChecked()
  await shop.client
    .from('location_pos_policies')
    .update({ enabled: false })
    .eq('location_id', shop.locationId)
    .throwOnError()
  await act(() => runServerVerification({ userId: shop.userId, isOnline: true }))
  expect(await theSwitch()).not.toBeChecked()
})

test("offline it shows the device's copy of the policy, and only the device setting works", async () => {
  goOffline()
  await show()
  await screen.findByText('You’re offline')
  expect(await theSwitch()).toBeChecked()
  expect(await theSwitch()).toBeDisabled()
  await press('Keep POS awake on this device', 'switch')
  expect(usePosDeviceSettingsStore.getState().keepPosAwake).toBe(false)
})

test('a read without an answer says so, and can be tried again', async () => {
  await failTimes('GET', 4, 'drop')
  await show()
  await screen.findByText('Security settings unavailable')
  screen.getByText('No connection. Check your network and try again.')
  await press('Try again')
  expect(await theSwitch()).toBeChecked()
})

test('changing it takes the right to change settings', async () => {
  await workAs({ settings: { read: true } })
  await show()
  await press(SWITCH, 'switch')
  expect((await answerAlert()).title).toBe('Access Restricted')
})

test('without a location there is no policy', async () => {
  useLocationStore.getState().setCurrentLocation(null)
  await show()
  expect(screen.getByText('No active location')).toBeVisible()
})
