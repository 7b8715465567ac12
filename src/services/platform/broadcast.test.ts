/*
 * Checks on a real connection that the users of a name share one channel, and that it goes when
 * the last of them lets go. `elsewhere` is a second client and plays another device: it records
 * what arrives in `heardElsewhere` and sends through `sendFromElsewhere`. A fresh random name for
 * each test keeps late messages of one out of the next.
 */
import { goOffline, goOnline } from '@test/owner-session'
import { anonymous } from '@test/backend'
import { until } from '@test/until'

import { followBroadcast, sendBroadcast } from './broadcast'
import { randomUUID } from './device/random'
import { supabase } from './supabase'

const elsewhere = anonymous()
let name: string
let sendFromElsewhere: (event: string) => Promise<unknown>
let heardElsewhere: unknown[]

const joined = () => until(async () => supabase.getChannels()[0]?.state === 'joined')
const called = (listener: jest.Mock, times: number) => until(async () => listener.mock.calls.length === times)

beforeEach(async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  name = randomUUID()
  heardElsewhere = []
  const channel = elsewhere
    .channel(name)
    .on('broadcast', { event: 'new' }, ({ payload }) => heardElsewhere.push(payload))
  // Without this wait a message could be sent before the other side listens, and would be lost to
  // it.
  await new Promise((resolve) => channel.subscribe(resolve))
  sendFromElsewhere = (event) => channel.send({ type: 'broadcast', event, payload: { event } })
})
afterEach(goOnline)
afterAll(() => Promise.all([elsewhere.removeAllChannels(), supabase.removeAllChannels()]))

test('neither a sender nor another receiver ends the channel; its last holder does', async () => {
  const [first, second] = [jest.fn(), jest.fn()]
  const stopFirst = followBroadcast(name, 'new', first)
  const stopSecond = followBroadcast(name, 'new', second)
  await joined()
  await sendBroadcast(name, 'new', { id: 1 })
  await until(async () => heardElsewhere.length === 1)
  stopFirst()
  // Letting go twice must do no harm: the holder is already gone from the set, so `release`
  // returns early.
  stopFirst()

  // The unwanted event goes first. If it got through, it would be the one call that `second` is
  // checked for.
  await sendFromElsewhere('other')
  await sendFromElsewhere('new')
  await called(second, 1)
  expect(second).toHaveBeenCalledWith({ event: 'new' })
  expect(first).not.toHaveBeenCalled()
  stopSecond()
  expect(supabase.getChannels()).toEqual([])
})

test('a name that was just let go can be followed again at once', async () => {
  await sendBroadcast(name, 'new', { id: 1 })
  await until(async () => heardElsewhere.length === 1)
  const stopEarlier = followBroadcast(name, 'new', jest.fn())
  await joined()
  // The name leaves the map before the channel is removed, so the next follower opens a new
  // channel instead of joining the dying one.
  stopEarlier()

  const listener = jest.fn()
  const stop = followBroadcast(name, 'new', listener)
  await joined()
  await sendFromElsewhere('new')
  await called(listener, 1)
  stop()
})

test('a message that cannot leave fails, and leaves no channel behind', async () => {
  goOffline()
  await expect(sendBroadcast(name, 'new', {})).rejects.toThrow('was not sent')
  // `release` runs in a `finally`, so a failed send lets go of its hold too.
  expect(supabase.getChannels()).toEqual([])
})
