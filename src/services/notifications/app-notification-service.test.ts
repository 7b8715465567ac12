import { longestWaitOf } from '@test/longest-wait'
import { failNext, goOffline, goOnline, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { notificationState } from '@/services/platform/device/notifications.node'
import { kvStorage } from '@/services/platform/kv-storage'
import { type AlertSettings, useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'

import {
  notifyAdminBroadcast,
  notifyOnlineOrderReceived,
  notifyTicketReceived,
} from './app-notification-service'
import { channelOf } from './channels'
import { summarizeOrder } from './summaries'
import { fetchUserNotifications } from './user-notification-service'

const aTicket = () =>
  ({ ticketId: randomUUID(), ticketName: 'Table 4', itemCount: 1, source: 'saved-ticket' }) as const
const settings = () => useNotificationSettingsStore.getState()
let userId: string

beforeEach(async () => {
  userId = await signInNewOwner()
  notificationState.shown = []
  useNotificationSettingsStore.setState(useNotificationSettingsStore.getInitialState())
})
afterEach(goOnline)

// The first test: a permission once granted is remembered for the rest of the run.
test('one prompt serves all that wait; refused for good it is not repeated, until the system grants it', async () => {
  Object.assign(notificationState, {
    permission: { granted: false, canAskAgain: true },
    grantsWhenAsked: false,
  })
  const ticket = aTicket()
  expect(await Promise.all([ticket, aTicket()].map(notifyTicketReceived))).toEqual([false, false])
  expect(await notifyTicketReceived(ticket)).toBe(false)
  expect(notificationState).toMatchObject({ timesAsked: 1, shown: [] })
  expect(await fetchUserNotifications()).toHaveLength(2)

  notificationState.permission = { granted: true, canAskAgain: false }
  expect(await notifyTicketReceived(ticket)).toBe(true)
})

test('two dispatches of one order at once show it once and leave one entry', async () => {
  const items = [{ name: 'Burger', quantity: 2, variationName: 'Large' }]
  const order = { orderId: randomUUID(), customerName: 'Amina', itemCount: 1, items }
  // Offline both feed writes end in the same moment, so that the two really overlap.
  goOffline()
  jest.spyOn(console, 'warn').mockImplementation()
  expect(await Promise.all([order, order].map(notifyOnlineOrderReceived))).toEqual([true, false])
  await goOnline()
  expect(await Promise.all([order, order].map(notifyOnlineOrderReceived))).toEqual([false, false])

  const [eventKey, category] = [`online-order:${order.orderId}`, 'online-order.received']
  const [title, body, payload] = [
    'New online order',
    'Amina: 2x Burger (Large)',
    { orderId: order.orderId, items },
  ]
  const channel = { id: 'online-order-received', hasSound: true, vibrationPattern: [0, 600, 200, 600] }
  expect(notificationState.shown).toEqual([
    { title, body, data: { category, eventKey, ...payload }, channel },
  ])
  expect(await fetchUserNotifications()).toMatchObject([
    { event_key: eventKey, category, title, message: body, payload, source_app: 'zolva-point-of-sale' },
  ])
})

test('an event is shown again only after five minutes', async () => {
  const [ticket, start] = [aTicket(), Date.now()]
  const answers = []
  for (const later of [0, 300_000, 300_001]) {
    jest.spyOn(Date, 'now').mockReturnValue(start + later)
    answers.push(await notifyTicketReceived(ticket))
  }
  expect(answers).toEqual([true, false, true])
  expect(notificationState.shown[0]).toMatchObject({ title: 'New ticket received', body: 'Table 4 - 1 item' })
})

test('a category that is off reaches only the feed, and shows as soon as it is on again', async () => {
  const ticket = aTicket()
  settings().setCategoryEnabled('ticket.received', false)
  expect(kvStorage.getJSON('pos-notification-settings')).toMatchObject({
    state: { categoryPreferences: { 'ticket.received': false, 'online-order.received': true } },
  })
  expect(await notifyTicketReceived(ticket)).toBe(false)
  expect(await fetchUserNotifications()).toHaveLength(1)

  settings().setCategoryEnabled('ticket.received', true)
  expect(await notifyTicketReceived(ticket)).toBe(true)
})

test('a broadcast cannot be switched off, and carries its own category', async () => {
  settings().setCategoryEnabled('system.info', false)
  expect(await notifyAdminBroadcast({ notificationId: randomUUID(), title: 'Hi', message: 'All' })).toBe(true)
  expect(notificationState.shown).toMatchObject([
    { data: { category: 'information', source: 'super-admin' } },
  ])
  expect(await fetchUserNotifications()).toMatchObject([
    { category: 'system.info', source_app: 'dunox-admin' },
  ])
})

test('a backend that does not answer does not keep the notification back', async () => {
  await failNext(userId, 'POST', 'user_notifications', 'hang')
  const wait = await longestWaitOf(async () => expect(await notifyTicketReceived(aTicket())).toBe(true))
  expect(wait).toBeLessThan(10_000)
})

test('what the platform fails to show is not taken as seen', async () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  jest.spyOn(notificationState.channels, 'set').mockImplementationOnce(() => {
    throw new Error('No channel')
  })
  const ticket = aTicket()
  expect(await notifyTicketReceived(ticket)).toBe(false)
  expect(warn).toHaveBeenCalledWith(
    '[AppNotificationService] Failed to dispatch notification',
    expect.any(Error),
  )
  expect(await notifyTicketReceived(ticket)).toBe(true)
})

test.each([
  { quantities: [], body: 'Amina - 0 items' },
  { quantities: [0, 'many', 0.5], body: 'Amina: 1x Tea, 1x Tea, 1x Tea' },
  { quantities: [2.5, '3', 1, 1, 1], body: 'Amina: 2.5x Tea, 3x Tea, 1x Tea +2 more' },
])('an order of $quantities reads "$body"', ({ quantities, body }) => {
  const items = quantities.map((quantity) => ({ name: 'Tea', quantity, variationName: '' }))
  expect(summarizeOrder({ customerName: 'Amina', itemCount: items.length, items })).toBe(body)
})

test.each([
  { sound: 'none', vibrationEnabled: true, vibrationPattern: 'short', hasSound: false, pattern: [0, 200] },
  { sound: 'default', vibrationEnabled: false, vibrationPattern: 'short', hasSound: true, pattern: [] },
  {
    sound: 'gong',
    vibrationEnabled: true,
    vibrationPattern: 'odd',
    hasSound: true,
    pattern: [0, 600, 200, 600],
  },
])('the channel for $sound, $vibrationEnabled, $vibrationPattern', ({ hasSound, pattern, ...stored }) => {
  expect(channelOf('a', stored as AlertSettings)).toEqual({ id: 'a', hasSound, vibrationPattern: pattern })
})
