import { signInNewOwner } from '@test/owner-session'

import { operator } from '@test/backend'
import { until } from '@test/until'

import { notificationState } from '@/services/platform/device/notifications.node'
import { supabase } from '@/services/platform/supabase'

import { followAdminBroadcasts, isBroadcastDue } from './admin-broadcasts'

const NOW = Date.parse('2026-01-01T12:00:00Z')
const after = (ms: number) => new Date(NOW + ms).toISOString()

test.each([
  { why: 'for everybody', row: {}, isDue: true },
  {
    why: 'for this user and app',
    row: { target_user_id: 'me', target_app: 'zolva-point-of-sale' },
    isDue: true,
  },
  { why: 'for another user', row: { target_user_id: 'other' }, isDue: false },
  { why: 'for another app', row: { target_app: 'kitchen' }, isDue: false },
  { why: 'withdrawn', row: { is_active: false }, isDue: false },
  { why: 'starting later', row: { starts_at: after(1), created_at: after(0) }, isDue: false },
  { why: 'at once, by a clock ahead', row: { starts_at: after(9000), created_at: after(9000) }, isDue: true },
  { why: 'just expired', row: { expires_at: after(0) }, isDue: false },
  { why: 'about to expire', row: { expires_at: after(1) }, isDue: true },
])('a broadcast $why: $isDue', ({ row, isDue }) => {
  expect(isBroadcastDue({ target_app: 'all', ...row }, 'me', NOW)).toBe(isDue)
})

test('announces what is published from now on and is due, with texts of its own where it has none', async () => {
  const target_user_id = await signInNewOwner()
  const publish = (row: object) =>
    operator()
      .from('app_broadcast_notifications')
      .insert({ target_user_id, ...row })
      .throwOnError()
  await publish({ title: 'Old' })
  const primed = jest.spyOn(globalThis, 'fetch')
  const stop = followAdminBroadcasts(target_user_id)
  await until(async () => supabase.getChannels()[0]?.state === 'joined')
  await primed.mock.results[0]!.value

  await publish({ title: 'Withdrawn', is_active: false })
  await publish({ category: 'maintenance' })
  await until(async () => notificationState.shown.length > 0)
  stop()
  expect(notificationState.shown).toMatchObject([
    {
      title: 'New notification',
      body: 'You have a new message.',
      data: { category: 'maintenance' },
      channel: { id: 'admin-broadcast' },
    },
  ])
})
