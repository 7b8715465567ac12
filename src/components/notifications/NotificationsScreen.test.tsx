import { randomUUID } from 'node:crypto'

import { act, screen } from '@testing-library/react-native'

import { backend } from '@test/backend'
import { goOnline } from '@test/owner-session'
import { press, renderScreen, TABLET } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'

import { notifyOnlineOrderReceived } from '@/services/notifications/app-notification-service'
import { NotificationsBell } from '@/components/sale/NotificationsBell'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { queryClient } from '@/services/platform/query-client'
import { useLocationStore } from '@/store/useLocationStore'

import { NotificationsScreen } from './NotificationsScreen'

let shop: Shop
beforeEach(async () => void (shop = await signInToShop()))
afterEach(goOnline)

const record = (title: string, row = {}) =>
  shop.add('user_notifications', {
    event_key: title,
    title,
    message: 'Table 4 - 2 items',
    category: 'ticket.received',
    source_app: 'zolva-point-of-sale',
    ...row,
  })

test('a tap marks one entry read, the button all the others', async () => {
  for (const title of ['First', 'Second', 'Third']) await record(title)
  await renderScreen(<NotificationsScreen />, { size: TABLET })
  expect(await screen.findAllByText('TICKET.RECEIVED')).toHaveLength(3)
  expect(screen.getAllByText(/^(First|Second|Third)$/).map(({ props }) => props.children)).toEqual([
    'Third',
    'Second',
    'First',
  ])

  await press(/^Unread, Second/)
  await screen.findByLabelText('Unread Logs: 2')
  expect(await shop.read('user_notifications', { title: 'Second' })).toMatchObject([
    { read_at: expect.any(String) },
  ])
  await press('Mark all as read')
  await screen.findByLabelText('Archived Logs: 3')
})

test('a location has its own notices, and marks no others as read', async () => {
  const location_id = await shop.add('pos_locations', { name: 'Kiosk' })
  const order = { orderId: randomUUID(), customerName: 'Fatma', itemCount: 1 }
  await notifyOnlineOrderReceived(order)
  await record('Of the kiosk', { location_id })
  await record('Of all')
  await renderScreen(<NotificationsScreen />, { size: TABLET })
  await screen.findByLabelText('Unread Logs: 2')
  expect(screen.queryAllByText('Of the kiosk')).toEqual([])
  await press('Mark all as read')
  await screen.findByLabelText('Archived Logs: 2')

  act(() => void useLocationStore.setState({ currentLocation: { ...shop.location, id: location_id } }))
  await screen.findByText('Of the kiosk')
  await notifyOnlineOrderReceived(order)
  await screen.findByLabelText('Unread Logs: 2')
})

test('with all read, neither a row nor the button writes', async () => {
  await record('First', { read_at: new Date().toISOString() })
  await renderScreen(<NotificationsScreen />)
  const fetch = jest.spyOn(globalThis, 'fetch')
  await press(/^First/)
  await press('Mark Read')
  await screen.findByText('Nothing is unread')
  expect(fetch.mock.calls.filter(([, request]) => request?.method === 'PATCH')).toEqual([])
})

test('empty, failed and offline look different', async () => {
  const fault = {
    user: shop.userId,
    method: 'GET',
    path: '/rest/v1/user_notifications',
    status: 500,
    times: 99,
  }
  await fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })
  await renderScreen(<NotificationsScreen />)
  await screen.findByText('Could not load')

  await fetch(`${backend.url}/test/faults?user=${shop.userId}`, { method: 'DELETE' })
  await act(() => queryClient.refetchQueries())
  await screen.findByText('Feed Clear')

  act(() => reportNetworkState({ isConnected: true, isInternetReachable: null }))
  await screen.findByText('Connect to the internet to load notifications.')
})

test('the bell follows what a second register receives and reads, and opens the feed', async () => {
  await record('First')
  const { router } = await renderScreen(<NotificationsBell />)
  await screen.findByRole('button', { name: 'Notifications, 1 unread' })

  for (let order = 1; order < 10; order++) await record(`Order ${order}`)
  expect(await screen.findByRole('button', { name: 'Notifications, 10 unread' })).toHaveTextContent('9+')

  const read_at = new Date().toISOString()
  await shop.client.from('user_notifications').update({ read_at }).is('read_at', null).throwOnError()
  await press('Notifications')
  expect(router.push).toHaveBeenCalledWith('/(auth)/(tabs)/notifications')
})
