import { answerAlert } from '@test/notices'
import { goOnline } from '@test/owner-session'
import { fill, press, renderRoutes, renderScreen, TABLET } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { act, screen, waitFor } from '@testing-library/react-native'
import { router as realRouter } from 'expo-router'

import { RouteStack } from '@/components/navigation/RouteStack'
import { reportDeviceFacts } from '@/services/platform/device/device-facts.node'
import { kvStorage } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosDeviceSettingsStore } from '@/store/usePosDeviceSettingsStore'
import { useTeamStore } from '@/store/useTeamStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { CheckoutSettingsScreen } from './CheckoutSettingsScreen'
import { DisplaySettings } from './DisplaySettings'
import { SettingsLayout } from './SettingsLayout'
import { SettingsScreen } from './SettingsScreen'
import { TicketDisplaySettingsScreen } from './TicketDisplaySettingsScreen'

afterEach(goOnline)

const buttons = () => screen.getAllByRole('button').map(({ props }) => props.accessibilityLabel)
const panel = (name: string) => screen.findByRole('header', { name })

const openByAddress = (url: string, size?: typeof TABLET) =>
  renderRoutes(
    {
      '(auth)/_layout': () => <RouteStack />,
      '(auth)/(tabs)/_layout': () => <RouteStack />,
      '(auth)/(tabs)/index': () => null,
      '(auth)/(tabs)/settings/_layout': SettingsLayout,
      '(auth)/(tabs)/settings/index': SettingsScreen,
      '(auth)/(tabs)/settings/checkout': CheckoutSettingsScreen,
      '(auth)/(tabs)/settings/tickets': TicketDisplaySettingsScreen,
    },
    { url, size },
  )

test('a phone opens each area as a route; the search leaves the last two rows', async () => {
  await signInToShop()
  const { router } = await renderScreen(<SettingsScreen />)
  for (const [title, route] of [
    ['Checkout', '/(auth)/(tabs)/settings/checkout'],
    ['Hardware', '/(auth)/hardware'],
    ['POS security & offline', '/(auth)/(tabs)/settings/pos-policy'],
    ['Delete Account', '/(auth)/(tabs)/settings/delete-account'],
  ] as const) {
    await press(title)
    expect(router.push).toHaveBeenLastCalledWith(route)
  }

  await fill('Search', 'HARD')
  expect(buttons()).toEqual(['Go back', 'Clear search', 'Hardware', 'Logout', 'Delete Account'])
  await fill('Search', 'nothing')
  expect(buttons()).toEqual(['Go back', 'Clear search', 'Logout', 'Delete Account'])
})

test('a tablet keeps its panel through a search, and starts afresh at the next visit', async () => {
  await signInToShop()
  await openByAddress('/settings', TABLET)
  await panel('Checkout')
  expect(buttons()).not.toContain('Logout')
  await press('Tickets')
  await fill('Search', 'pos')
  await press('Clear search')
  await panel('Ticket display')

  await fill('Search', 'pos')
  act(() => realRouter.push('/(auth)/(tabs)'))
  act(() => realRouter.back())
  await panel('Checkout')
  expect(buttons()).toContain('Passkeys')
})

test('the hardware panel shows this device, and registers it at every opening and location', async () => {
  const shop = await signInToShop()
  const registered = (row: object) =>
    waitFor(async () => expect(await shop.read('pos_devices')).toMatchObject([row]))
  reportDeviceFacts({ uniqueId: 'uid', deviceName: 'Till 1', appVersion: '2.0.0', appBuild: '7' })
  await renderScreen(<SettingsScreen />, { size: TABLET })
  await press('Hardware')
  await registered({ device_name: 'Till 1', location_id: shop.locationId })
  await press('View details')
  await screen.findByText('2.0.0 (7)')
  expect(screen.getByText('Unavailable')).toBeTruthy()
  await press('Close')

  await press('POS security & offline')
  await screen.findByText('Keep POS awake')
  reportDeviceFacts({ uniqueId: 'uid', deviceName: 'Till 2' })
  await press('Hardware')
  await registered({ device_name: 'Till 2' })

  const id = await shop.add('pos_locations', { name: 'Harbour' })
  act(() => void useLocationStore.setState({ currentLocation: { ...shop.location, id } }))
  await registered({ location_id: id })
  await press('Printer Settings')
  await screen.findByText(/Profiles/)
})

test('the account panel saves and stays', async () => {
  const shop = await signInToShop({ mobile_number: '0754210336' })
  const { router } = await renderScreen(<SettingsScreen />, { size: TABLET })
  await press('Account')
  await fill('Business Name', 'Harbour Grill')
  await press('Save Changes')
  expect(await answerAlert()).toMatchObject({ message: 'Profile updated successfully' })
  expect(await shop.read('profiles')).toMatchObject([{ business_name: 'Harbour Grill' }])
  expect(router.back).not.toHaveBeenCalled()

  await press('Register passkey')
  await screen.findByText(/^Passkeys need an Android device/)
})

describe('without the right to the settings', () => {
  test('the address gives the short list, and no area behind it', async () => {
    await signInToShop()
    await workAs('cashier')
    await openByAddress('/settings')
    expect(buttons()).toEqual(['Go back', 'Hardware', 'App update', 'Logout'])

    for (const area of ['checkout', 'tickets'] as const) {
      act(() => realRouter.push(`/(auth)/(tabs)/settings/${area}`))
      await screen.findByText('Access Restricted')
      expect(screen.queryAllByRole('switch')).toHaveLength(0)
    }
  })

  test('the panel that was left open gives way to the hardware', async () => {
    await signInToShop()
    await workAs('manager')
    await renderScreen(<SettingsScreen />, { size: TABLET })
    await press('Tickets')
    await act(async () => void (await workAs('cashier', 'Ben')))
    await panel('Hardware')
    expect(buttons()).not.toContain('Tickets')
    await press('App update')
    await panel('App update')
  })
})

describe('Logout', () => {
  test('that is refused leaves the cashier a cashier', async () => {
    await signInToShop()
    const cashier = await workAs('cashier')
    const signOut = jest.spyOn(supabase.auth, 'signOut').mockRejectedValue(new Error('Refused'))
    await renderScreen(<SettingsScreen />)
    await press('Logout')
    await answerAlert('Sign out')
    await waitFor(() => expect(signOut).toHaveBeenCalled())
    await waitFor(() => expect(screen.queryAllByLabelText('Loading').length).toBe(0))
    expect(useTeamStore.getState().currentTeamMember?.id).toBe(cashier.id)
    expect(buttons()).not.toContain('Checkout')
  })

  test("takes the account's settings along, and leaves the device's", async () => {
    await signInToShop()
    usePosDeviceSettingsStore.getState().setKeepPosAwake(false)
    const { rerender } = await renderScreen(<CheckoutSettingsScreen />)
    await press('Sell out-of-stock items', 'switch')
    await press('Owner checkout', 'switch')
    rerender(<TicketDisplaySettingsScreen />)
    await press('Print tickets on save', 'switch')
    rerender(<DisplaySettings />)
    await press(/^Dark/, 'radio')

    rerender(<SettingsScreen />)
    await press('Logout')
    await waitFor(() => expect(useLocationStore.getState().currentLocation).toBeNull())
    await waitFor(() => expect(screen.queryAllByLabelText('Loading').length).toBe(0))
    expect(useAuthStore.getState().user).toBeNull()

    const stored = (key: string) => JSON.parse(kvStorage.getString(key)!).state
    for (const [key, settings, values] of [
      [
        'pos-checkout-settings',
        useCheckoutSettingsStore,
        { allowOutOfStockSales: true, allowOwnerCheckout: false },
      ],
      ['pos-ticket-display-settings', useTicketDisplaySettingsStore, { printTicketsOnSave: false }],
      ['pos-device-settings', usePosDeviceSettingsStore, { keepPosAwake: false }],
    ] as const) {
      expect(settings.getState()).toMatchObject(values)
      expect(stored(key)).toMatchObject(values)
    }
    expect(kvStorage.getString('themeMode')).toBe('dark')
  })
})
