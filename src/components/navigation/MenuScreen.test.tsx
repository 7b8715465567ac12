import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { press, renderScreen, TABLET } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { storeCardPaymentInfo } from '@/services/domain/payments/record-sale'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { PermissionResource } from '@/types/team'

import { MENU_TILES } from './menu-tiles'
import { MenuScreen } from './MenuScreen'
import { isOffered } from './offer'

afterEach(() => jest.restoreAllMocks())

test.each<{ who: string; isRestaurant: boolean; readable: PermissionResource[]; tiles: string[] }>([
  {
    who: 'nobody, while the register is locked',
    isRestaurant: true,
    readable: [],
    tiles: ['Tickets', 'Reports', 'Notifications'],
  },
  {
    who: 'a cashier of a restaurant',
    isRestaurant: true,
    readable: ['pos', 'customers'],
    tiles: ['Tickets', 'Reports', 'Tables', 'Customers', 'Expense', 'Notifications'],
  },
  {
    who: 'the owner of a shop',
    isRestaurant: false,
    readable: ['pos', 'team', 'reports', 'inventory', 'customers', 'settings'],
    tiles: MENU_TILES.map(({ title }) => title).filter(
      (title) => !['Tickets', 'Tables', 'Modifiers'].includes(title),
    ),
  },
])('the tiles for $who', ({ tiles, ...operator }) => {
  expect(MENU_TILES.filter((tile) => isOffered(tile, operator)).map(({ title }) => title)).toEqual(tiles)
})

test('two taps open one screen', async () => {
  await signInToShop()
  const { router } = await renderScreen(<MenuScreen />)
  const [reports, items] = ['Reports', 'Items'].map((name) => screen.getByRole('button', { name }))
  act(() => [reports!, items!].forEach((tile) => fireEvent.press(tile)))
  expect(router.push.mock.calls).toEqual([['/(auth)/(tabs)/reports']])
})

test.each([
  { why: 'the first name of the profile', username: 'Olive Okoro', name: 'Olive' },
  { why: 'a word for anybody', username: null, name: 'User' },
])('greets with $why', async ({ username, name }) => {
  await signInToShop({ username })
  await renderScreen(<MenuScreen />)
  expect(screen.getByRole('header', { name })).toBeVisible()
  expect(screen.getByText('Market Street')).toBeVisible()
})

test('counts the unread notifications', async () => {
  const shop = await signInToShop()
  for (const [event_key, read_at] of Object.entries({ a: null, b: null, c: new Date() })) {
    await shop.add('user_notifications', { event_key, read_at, title: 'New order' })
  }
  await renderScreen(<MenuScreen />)
  expect(await screen.findByRole('button', { name: 'Notifications, 2 unread' })).toHaveTextContent(/2$/)
})

describe('signing out', () => {
  test('ends the session, and does not call back whoever signs in next', async () => {
    await signInToShop()
    const { router } = await renderScreen(<MenuScreen />, { size: TABLET })
    await press('Sign Out')
    await waitFor(() => expect(useLocationStore.getState().currentLocation).toBeNull())
    expect(useAuthStore.getState().user).toBeNull()
    await waitFor(() => expect(screen.queryAllByLabelText('Loading').length).toBe(0))
    expect(router.replace).not.toHaveBeenCalled()
  })

  test('asks first while offline: nobody could sign in again. Then it tells what waits on the device', async () => {
    await signInToShop()
    await renderScreen(<MenuScreen />, { size: TABLET })
    goOffline()
    for (const reference of ['A-1', 'A-2'])
      await storeCardPaymentInfo({ reference, amount: 50, isOnline: false, isMoneyTaken: true })
    await press('Sign Out')
    expect((await answerAlert('Cancel')).title).toBe('Sign out while offline?')
    expect(useAuthStore.getState().user).not.toBeNull()
    await press('Sign Out')
    await answerAlert('Sign out')
    expect((await answerAlert()).title).toBe('Sales not sent yet: 2')
    await waitFor(() => expect(useAuthStore.getState().user).toBeNull())
    await waitFor(() => expect(screen.queryAllByLabelText('Loading').length).toBe(0))
    await goOnline()
  })

  test('asks staff first: only the owner can sign in again', async () => {
    await signInToShop()
    await workAs('manager')
    await renderScreen(<MenuScreen />, { size: TABLET })
    await press('Sign Out')
    expect((await answerAlert('Cancel')).title).toBe('Sign this register out?')
    expect(useAuthStore.getState().user).not.toBeNull()
  })

  test('says what is waited for, and changes nothing when it fails', async () => {
    await signInToShop()
    await workAs('manager')
    let refuse = () => {}
    const refused = new Promise<never>((_, reject) => (refuse = () => reject(new Error('Refused'))))
    const signOut = jest.spyOn(supabase.auth, 'signOut').mockReturnValue(refused)
    await renderScreen(<MenuScreen />)
    await press('Sign out Olive')
    await answerAlert('Sign out')
    await waitFor(() => expect(signOut).toHaveBeenCalled())
    expect(screen.getByText('Signing out. What was not sent yet is sent first...')).toBeVisible()
    refuse()
    await waitFor(() => expect(screen.queryAllByLabelText('Loading').length).toBe(0))
    expect(screen.getByText('Market Street')).toBeVisible()
    expect(screen.getByRole('button', { name: 'Teams' })).toBeVisible()
  })

  test('is for those who run the business', async () => {
    await signInToShop()
    await workAs('cashier')
    await renderScreen(<MenuScreen />)
    expect(screen.getByRole('button', { name: 'Customers' })).toBeVisible()
    expect(screen.queryByRole('button', { name: /Sign out/ })).toBeNull()
  })
})
