import { failNext, signInNewOwner } from '@test/owner-session'

import type { RowChange } from '@/services/platform/change-feed'
import { supabase } from '@/services/platform/supabase'
import type { UserNotification } from '@/types/notifications'

import {
  applyFeedChange,
  fetchUserNotifications,
  markAllNotificationsRead,
  markNotificationRead,
  persistUserNotification,
} from './user-notification-service'

const DAY = 86_400_000
/** The backend's clock is known to the second. */
const CLOCK = 10_000

const record = (eventKey: string, title = 'New') =>
  persistUserNotification({ sourceApp: 'a', category: 'system.info', eventKey, title, message: 'Text' })
const keysOf = (rows: { event_key: string }[] | null) => rows?.map(({ event_key }) => event_key)
const storedKeys = async () => keysOf((await supabase.from('user_notifications').select()).data)

afterEach(() => jest.restoreAllMocks())

test('with nobody signed in nothing is asked of the backend', async () => {
  await supabase.auth.signOut()
  const fetch = jest.spyOn(globalThis, 'fetch')
  await Promise.all([record('a'), markNotificationRead('a'), markAllNotificationsRead()])
  expect(await fetchUserNotifications()).toEqual([])
  expect(fetch).not.toHaveBeenCalled()
})

test('an entry is kept for a day, and is not listed after it even when the purge fails', async () => {
  const userId = await signInNewOwner()
  const now = Date.now()
  jest.spyOn(Date, 'now').mockReturnValue(now)
  jest.spyOn(console, 'warn').mockImplementation()
  const aged = (event_key: string, age: number) => ({
    event_key,
    created_at: new Date(now - age).toISOString(),
  })
  await supabase
    .from('user_notifications')
    .insert([aged('day', DAY - CLOCK), aged('older', DAY + CLOCK), aged('new', 0)])

  await failNext(userId, 'DELETE', 'user_notifications')
  expect(keysOf(await fetchUserNotifications())).toEqual(['new', 'day'])
  expect(await storedKeys()).toContain('older')
  await fetchUserNotifications()
  expect((await storedKeys())?.sort()).toEqual(['day', 'new'])
})

test('a tablet whose clock is days ahead lists what is new, and takes it from nobody', async () => {
  await signInNewOwner()
  await record('order')
  const keys = await storedKeys()
  const now = Date.now()
  jest.spyOn(Date, 'now').mockReturnValue(now + 2 * DAY)
  await storedKeys()
  expect(keysOf(await fetchUserNotifications())).toEqual(keys)
  expect(await storedKeys()).toEqual(keys)
})

test('an entry keeps its first mark through a repeat of its event and through marking all', async () => {
  await signInNewOwner()
  await record('first')
  await markNotificationRead((await fetchUserNotifications())[0]!.id)
  const [marked] = await fetchUserNotifications()
  await record('first', 'Again')
  await record('second')
  await markAllNotificationsRead()
  expect(await fetchUserNotifications()).toMatchObject([
    { event_key: 'second', read_at: expect.any(String) },
    { ...marked, title: 'Again' },
  ])
})

test('what is told while a write is under way goes with the next one', async () => {
  await signInNewOwner()
  const fetch = jest.spyOn(globalThis, 'fetch')
  await Promise.all(['a', 'b', 'c', 'd', 'b'].map((key) => record(key)))
  expect(fetch.mock.calls.filter(([, init]) => init?.method === 'POST').length).toBeLessThan(3)
  expect((await storedKeys())?.sort()).toEqual(['a', 'b', 'c', 'd'])
})

const at = (id: string, hour: number, title = '') =>
  ({ id, title, created_at: `2026-01-01T0${hour}:00:00+00:00` }) as UserNotification
const [late, early] = [at('late', 5), at('early', 1)]

test.each([
  { change: { eventType: 'INSERT', new: at('mid', 3) }, list: [late, at('mid', 3), early] },
  { change: { eventType: 'UPDATE', new: at('early', 1, 'Read') }, list: [late, at('early', 1, 'Read')] },
  { change: { eventType: 'DELETE', old: { id: 'late' } }, list: [early] },
])('$change.eventType gives the same list when it is applied twice', ({ change, list }) => {
  expect(([change, change] as unknown as RowChange[]).reduce(applyFeedChange, [late, early])).toEqual(list)
})
