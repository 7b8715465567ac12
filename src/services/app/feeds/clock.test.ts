import { signInNewOwner } from '@test/owner-session'

import { supabase } from '@/services/platform/supabase'

import { subscribeToClockChanges } from './clock'

test('tells once that the feed is live, and once of a burst of changes', async () => {
  const userId = await signInNewOwner()
  let tell = () => {}
  const next = () => new Promise<void>((resolve) => (tell = resolve))
  const onChanged = jest.fn(() => tell())
  const clockIn = (count: number) => {
    const sessions = Array.from({ length: count }, () => ({ clock_in_time: new Date().toISOString() }))
    return supabase.from('clock_sessions').insert(sessions).throwOnError()
  }

  const live = next()
  const stop = subscribeToClockChanges(userId, onChanged)
  await live
  for (const count of [10, 1]) await Promise.all([next(), clockIn(count)])
  expect(onChanged).toHaveBeenCalledTimes(3)

  stop()
  await supabase.realtime.disconnect()
})
