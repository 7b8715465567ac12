/*
 * Tests `useUserNotificationCounts` with a signed-in owner, rows inserted into
 * `user_notifications` and a joined channel. The first test checks which rows are counted and that
 * a later insert arrives; the second makes an insert overtake a read. Both use the app's own
 * `queryClient`, and each signs in a new owner, whose id keeps the cached lists apart.
 */
import { signInNewOwner } from '@test/owner-session'

import { QueryClientProvider } from '@tanstack/react-query'
import { renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'
import type { User } from '@supabase/supabase-js'

import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { holdAnswers } from '@test/late-answers'
import { operator } from '@test/backend'
import { useAuthStore } from '@/store/useAuthStore'

import { useUserNotificationCounts } from './useUserNotifications'

/**
 * Built with `createElement` because a .ts file cannot hold JSX.
 */
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)

/**
 * Supabase returns an error instead of throwing it. Unchecked, a refused insert would show up only
 * as a count that never comes.
 */
const notify = async (rows: object[]) => {
  const { error } = await supabase.from('user_notifications').insert(rows as never)
  if (error) throw error
}

afterAll(() => queryClient.clear())

test('the counts leave out what is older than a day, and follow what comes in', async () => {
  for (const level of ['log', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  useAuthStore.setState({ user: { id: await signInNewOwner() } as User })
  // `dayAgo` lies 86,400,000 ms back, and 'old' one second before that. Of the three rows two are
  // counted, one read and one unread.
  const [now, dayAgo] = [Date.now(), Date.now() - 24 * 60 * 60 * 1000]
  await notify([
    { event_key: 'old', read_at: null, created_at: new Date(dayAgo - 1000).toISOString() },
    { event_key: 'read', read_at: new Date(now).toISOString(), created_at: new Date(now).toISOString() },
    { event_key: 'new', read_at: null, created_at: new Date(now).toISOString() },
  ])
  const { result, unmount } = renderHook(useUserNotificationCounts, { wrapper })
  await waitFor(() => expect(result.current).toMatchObject({ totalCount: 2, readCount: 1, unreadCount: 1 }))

  // The channel must have joined first, or the next insert could pass before anyone listens.
  await waitFor(() => expect(supabase.getChannels().map(({ state }) => state)).toEqual(['joined']))
  await notify([{ event_key: 'newer' }])
  await waitFor(() => expect(result.current.unreadCount).toBe(2))
  unmount()
})

test('a notice that comes while the list is read is in it, though the answer is older', async () => {
  for (const level of ['log', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  useAuthStore.setState({ user: { id: await signInNewOwner() } as User })
  const { result, unmount } = renderHook(useUserNotificationCounts, { wrapper })
  await waitFor(() => expect(supabase.getChannels().map(({ state }) => state)).toEqual(['joined']))

  const { whenAsked, release } = holdAnswers('user_notifications')
  // Not awaited yet: it cannot settle before `release` is called.
  const reading = result.current.refetch()
  await whenAsked()
  // Not awaited: its answer is delayed too.
  const user_id = useAuthStore.getState().user!.id
  // The empty `then` matters, since a Supabase query is sent only once it is awaited or given a
  // `then`.
  void operator().from('user_notifications').insert({ event_key: 'new', user_id }).then()
  // The feed has put the row into the cached list while the read is still held, so the change came
  // during that read.
  await waitFor(() => expect(result.current.totalCount).toBe(1))
  release()
  // The held answer lacks the row; it is here because the read applies the changes heard
  // meanwhile.
  expect((await reading).data).toMatchObject([{ event_key: 'new' }])
  unmount()
})
