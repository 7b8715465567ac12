/*
 * Exercises the realtime service through the Supabase client, first the change feeds, then the
 * broadcasts. A test subscribes, writes rows or sends messages, and waits on a log until enough
 * events have come. That an event never comes cannot be awaited, so several tests wait for a
 * later, expected event and then check that the log holds nothing else. Clients that listen are
 * collected in one list and lose their channels after each test.
 */
import { randomUUID } from 'node:crypto'

import type { RealtimePostgresChangesFilter, SupabaseClient } from '@supabase/supabase-js'

import { anonymous, signUpOwner, type Account } from '@test/backend'

interface Event {
  eventType: string
  new: Record<string, unknown>
  old: Record<string, unknown>
}

const clients: SupabaseClient[] = []
// `splice(0)` empties the list while handing over its clients, so the next test does not meet them
// again.
afterEach(async () => {
  for (const client of clients.splice(0)) await client.removeAllChannels()
})

/** Collects events. `until` resolves once they meet a condition. */
function createLog<T>() {
  const events: T[] = []
  const waiting: (() => void)[] = []
  return {
    events,
    add(event: T) {
      events.push(event)
      for (const check of waiting) check()
    },
    until: (isEnough: (events: T[]) => boolean) =>
      new Promise<void>((resolve) => {
        // Checks stay in the list after they have passed. That does no harm, since a promise
        // resolves only once.
        const check = () => void (isEnough(events) && resolve())
        waiting.push(check)
        // The events may have come before anybody waited, and then no later `add` would run the
        // check.
        check()
      }),
  }
}

/**
 * Returns the log only once the channel is joined, so no change made afterwards is missed. The
 * random topic keeps channels of one client apart, and `feed` can override the default event and
 * schema.
 */
async function follow(client: SupabaseClient, feed: Partial<RealtimePostgresChangesFilter<'*'>>) {
  clients.push(client)
  const log = createLog<Event>()
  const channel = client
    .channel(randomUUID())
    .on('postgres_changes', { event: '*', schema: 'public', ...feed }, (event) => log.add(event as Event))
  // Later statuses, such as the one for closing, find the promise settled and change nothing.
  await new Promise<void>((resolve, reject) =>
    channel.subscribe((status, error) => (status === 'SUBSCRIBED' ? resolve() : reject(error ?? status))),
  )
  return log
}

const addCategory = async ({ client }: Account, over: object = {}) => {
  const id = randomUUID()
  const { error } = await client.from('pos_categories').insert({ id, name: 'Drinks', ...over })
  if (error) throw error
  return id
}

test('a feed tells of inserts, updates and deletes that pass its filter', async () => {
  const owner = await signUpOwner()
  const location_id = randomUUID()
  const log = await follow(owner.client, { table: 'pos_categories', filter: `location_id=eq.${location_id}` })

  // Written first on purpose. If the filter let this row through, three events would be reached
  // before the delete, and the comparison would fail.
  await addCategory(owner, { location_id: randomUUID() })
  const id = await addCategory(owner, { location_id })
  await owner.client.from('pos_categories').update({ name: 'Food' }).eq('id', id)
  await owner.client.from('pos_categories').delete().eq('id', id)
  await log.until(({ length }) => length === 3)

  expect(log.events).toMatchObject([
    { eventType: 'INSERT', new: { id, name: 'Drinks', is_active: true }, old: {} },
    { eventType: 'UPDATE', new: { id, name: 'Food' }, old: { id } },
    { eventType: 'DELETE', new: {}, old: { id } },
  ])
  // `toMatchObject` tolerates extra fields. This line makes sure that a delete tells the key and
  // no other column.
  expect(log.events[2]!.old).toEqual({ id })
})

test('rows of another account stay unheard, and after a sign-out the own ones too', async () => {
  const owner = await signUpOwner()
  const other = await signUpOwner()
  const log = await follow(owner.client, { table: 'pos_categories' })

  // The foreign row comes before the own one, so a leak would show up ahead of the expected id.
  await addCategory(other)
  const id = await addCategory(owner)
  await log.until(({ length }) => length > 0)
  expect(log.events.map((event) => event.new.id)).toEqual([id])

  // The scope `local` ends this session only, so the same account can sign in again on a second
  // device.
  await owner.client.auth.signOut({ scope: 'local' })
  const secondDevice = anonymous()
  await secondDevice.auth.signInWithPassword(owner)
  const witness = await follow(secondDevice, { table: 'pos_categories' })
  await addCategory({ ...owner, client: secondDevice })
  // The witness proves that the change was told at all. Only then does the unchanged length of the
  // first log mean something.
  await witness.until(({ length }) => length > 0)
  expect(log.events).toHaveLength(1)
})

test('a burst arrives whole and in order', async () => {
  const owner = await signUpOwner()
  const log = await follow(owner.client, { table: 'pos_categories' })
  // The names count from 0 to 2499, so the comparison notices a lost, doubled or swapped event.
  const names = Array.from({ length: 2500 }, (_, index) => String(index))
  const { error } = await owner.client.from('pos_categories').insert(names.map((name) => ({ name })))
  expect(error).toBeNull()
  await log.until(({ length }) => length === names.length)
  expect(log.events.map((event) => event.new.name)).toEqual(names)
})

test('a feed that can never tell anything says so', async () => {
  const { client } = await signUpOwner()
  clients.push(client)
  // The join itself is answered with `ok`. The refusal comes in a separate system message, which
  // resolves this promise.
  const status = await new Promise((resolve) =>
    client
      .channel('useless')
      .on('postgres_changes', { event: '*', schema: 'public', table: 'customers' }, () => undefined)
      .on('system', {}, resolve)
      .subscribe(),
  )
  expect(status).toMatchObject({ status: 'error', extension: 'postgres_changes' })
})

describe('broadcasts', () => {
  const event = 'ticket_created'

  // Listens without signing in. With `ack`, a send resolves only when the server has confirmed it.
  async function listen(topic: string, self = false) {
    const client = anonymous()
    clients.push(client)
    const log = createLog<unknown>()
    const channel = client
      .channel(topic, { config: { broadcast: { self, ack: true } } })
      .on('broadcast', { event }, ({ payload }) => log.add(payload))
    await new Promise((resolve) => channel.subscribe(resolve))
    return { ...log, channel }
  }

  test('reach everybody on the topic; the sender only if it wants', async () => {
    const topic = `kds-tickets-${randomUUID()}`
    // All three have joined before the first send, because a broadcast reaches only the channels
    // present at that moment.
    const [display, register, elsewhere] = [
      await listen(topic),
      await listen(topic, true),
      await listen('kds'),
    ]
    const send = (from: typeof display, payload: object) =>
      from.channel.send({ type: 'broadcast', event, payload })

    expect(await send(display, { ticketId: 'a' })).toBe('ok')
    // The ü takes two bytes in UTF-8, so the payload also tests the encoding of the frames.
    expect(await send(register, { ticketId: 'ü' })).toBe('ok')
    await display.until(({ length }) => length === 1)
    await register.until(({ length }) => length === 2)
    expect(display.events).toEqual([{ ticketId: 'ü' }])
    expect(register.events).toEqual([{ ticketId: 'a' }, { ticketId: 'ü' }])
    // `kds` is the beginning of the other topic. Topics must match as a whole.
    expect(elsewhere.events).toEqual([])
  })

  test('can be sent without a connection', async () => {
    const topic = `kds-tickets-${randomUUID()}`
    const display = await listen(topic)
    // These channels never subscribe, so the client falls back to a plain request. Its warnings
    // are muted meanwhile.
    const warn = jest.spyOn(console, 'warn').mockImplementation()
    expect(
      await anonymous()
        .channel(topic)
        .send({ type: 'broadcast', event, payload: { ticketId: 'a' } }),
    ).toBe('ok')
    warn.mockRestore()
    await anonymous().channel(topic).httpSend(event, { ticketId: 'b' })
    await display.until(({ length }) => length === 2)
    expect(display.events).toEqual([{ ticketId: 'a' }, { ticketId: 'b' }])
  })
})
