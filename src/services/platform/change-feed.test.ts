/*
 * Checks the feed against real inserts into `user_notifications`, from the row change through the
 * shared channel to `onBurst`. `follow` starts a feed and returns once its first burst has said
 * that it is live, because earlier inserts would not be told. Then `hear` causes a change and
 * waits for the burst it brings. Where a test must show that something did not arrive, a second
 * feed serves as witness that the change has gone round.
 */
import { signInNewOwner } from '@test/owner-session'

import { type Burst, followChanges } from './change-feed'
import { supabase } from './supabase'

/**
 * The title is what the filter `title=eq.Wanted` looks at, the key is what the tests compare. The
 * rows go in with one insert, so that their changes come close together.
 */
const notify = (...keys: string[]) =>
  supabase
    .from('user_notifications')
    .insert(keys.map((key) => ({ event_key: key, title: key === 'other' ? 'Other' : 'Wanted' })) as never)
    .throwOnError()

let started: (() => void)[] = []

/** Follows the notifications, from the moment that the feed is live. `hear` gives the keys of the next burst. */
async function follow({
  filter = null,
  answer,
}: { filter?: string | null; answer?: (burst: Burst) => unknown } = {}) {
  let tell = (_burst: Burst) => {}
  // Only the latest promise is resolved. A burst that comes while nobody waits is lost to the
  // test, though `answer` still gets it.
  const next = () => new Promise<Burst>((resolve) => (tell = resolve))
  // Asked for before the feed starts, so that the first burst cannot slip by.
  const live = next()
  const stop = followChanges({
    name: 'test',
    tables: [{ table: 'user_notifications', filter }],
    collectMs: 150,
    onBurst(burst) {
      tell(burst)
      return answer?.(burst)
    },
  })
  started.push(stop)
  const first = await live
  async function hear(cause: () => unknown) {
    // `next()` stands before `cause()` for the same reason: the waiting begins before the change
    // is made.
    const [{ changes }] = await Promise.all([next(), cause()])
    return changes.map((change) => (change.new as { event_key: string }).event_key)
  }
  return { first, next, hear, stop }
}

function aSlowAnswer() {
  let end = (_outcome: unknown) => {}
  // Ending it with a rejected promise makes this one reject too, which is how a failed answer is
  // played.
  const promise = new Promise((resolve) => (end = resolve))
  return { promise, end }
}

beforeEach(signInNewOwner)
afterEach(async () => {
  for (const stop of started) stop()
  started = []
  await supabase.removeAllChannels()
  jest.restoreAllMocks()
})
afterAll(() => supabase.realtime.disconnect())

test('tells that it is live, then of a burst as one, and only what the filter lets through', async () => {
  const { first, hear, stop } = await follow({ filter: 'title=eq.Wanted' })
  // Going live is told as a burst without changes.
  expect(first).toEqual({ changes: [], mayHaveMissed: true })
  expect(await hear(() => notify('a', 'other', 'b', 'c'))).toEqual(['a', 'b', 'c'])
  expect(await hear(() => notify('d'))).toEqual(['d'])
  stop()
})

test('what arrives during an answer waits for its end, also when that is a failure', async () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  const slowAnswer = aSlowAnswer()
  const answer = jest.fn().mockReturnValueOnce(slowAnswer.promise)
  const slow = await follow({ answer })
  const witness = await follow()

  await witness.hear(() => notify('a'))
  await witness.hear(() => notify('b'))
  // That one call is the burst of going live, still unanswered. Meanwhile "a" and "b" have reached
  // the witness as two bursts, but wait here and come as one.
  expect(answer).toHaveBeenCalledTimes(1)
  expect(await slow.hear(() => slowAnswer.end(Promise.reject(new Error('Disk full'))))).toEqual(['a', 'b'])
  expect(warn).toHaveBeenCalledTimes(1)
})

test('an ended feed drops what it has collected, and leaves others of its name alone', async () => {
  const slowAnswer = aSlowAnswer()
  const answer = jest.fn(() => slowAnswer.promise)
  const ended = await follow({ answer })
  const witness = await follow()

  await witness.hear(() => notify('a'))
  ended.stop()
  // The end of an answer is the moment at which waiting changes would be scheduled. Here "a" is
  // waiting, and only the check of `isActive` holds it back.
  slowAnswer.end('done')
  expect(await witness.hear(() => notify('b'))).toEqual(['b'])
  expect(answer).toHaveBeenCalledTimes(1)
})

test('feeds that begin together share a channel, which a table that nobody tells of leaves to the others', async () => {
  const [one, two] = await Promise.all([follow({ filter: 'title=eq.Wanted' }), follow()])
  expect(supabase.getChannels()).toHaveLength(1)
  // One insert serves both. The second feed gives no cause of its own and just waits for its
  // share, unfiltered.
  expect(await Promise.all([one.hear(() => notify('a', 'other')), two.hear(() => undefined)])).toEqual([
    ['a'],
    ['a', 'other'],
  ])

  const stopDeaf = followChanges({
    name: 'deaf',
    tables: [{ table: 'app_feedback' as never, filter: 'id=eq.1' }],
    onBurst: () => undefined,
  })
  const three = await follow()
  expect(await three.hear(() => notify('b'))).toEqual(['b'])
  stopDeaf()
})

test('the others go on without a feed that has ended, and what it wanted no longer comes', async () => {
  const [ended, other] = await Promise.all([follow(), follow({ filter: 'title=eq.Wanted' })])
  ended.stop()
  const live = other.next()
  await notify('other')
  // The remaining feed is told that it may have missed something. The row "other" does not pass
  // its filter, so the burst has no changes.
  expect(await live).toEqual({ changes: [], mayHaveMissed: true })
  expect(await other.hear(() => notify('a'))).toEqual(['a'])
  expect(supabase.getChannels()).toHaveLength(1)
})

test('a feed whose channel the backend has closed, as after the end of a session, begins again', async () => {
  const feed = await follow()
  // Kept from before the mock. Otherwise `hurry` would call itself without end.
  const { setTimeout: wait } = globalThis
  // Waits pass twenty times faster, so the 150 ms of collecting become 7.5.
  const hurry = ((task: () => void, ms = 0) => wait(task, ms / 20)) as typeof wait
  const live = feed.next()
  jest.spyOn(globalThis, 'setTimeout').mockImplementation(hurry)
  const [channel] = supabase.getChannels() as unknown as {
    channelAdapter: { channel: { trigger(event: string, payload: object): void } }
  }[]
  // Plays the closing from the backend's side by triggering the event inside the client's own
  // channel.
  channel!.channelAdapter.channel.trigger('phx_close', {})
  expect(supabase.getChannels()).toEqual([])
  expect(await live).toEqual({ changes: [], mayHaveMissed: true })
  expect(await feed.hear(() => notify('a'))).toEqual(['a'])
})
