import '@test/register-settings'

import { backend, signUpOwner } from '@test/backend'
import { isNoAnswer } from '@/utils/errors'

import { asyncStore } from './device/async-store'
import { aesCtr, bytesToHex, hexToBytes } from './device/cipher'
import { randomUUID } from './device/random'
import { secureStore } from './device/secure-store'
import { reportNetworkState } from './device/network-state.node'
import { LargeSecureStore } from './large-secure-store'
import { supabase } from './supabase'

jest.mock('./device/http', () => ({ ...jest.requireActual('./device/http'), REQUESTS_AT_ONCE: 5 }))

const addFault = (fault: object) =>
  fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })

afterEach(() => supabase.auth.signOut({ scope: 'local' }))

test('the cipher is AES-256 in counter mode, as others read and write it', () => {
  // Made with: openssl enc -aes-256-ctr -K 00..1f -iv 00000000000000000000000000000001
  const key = Uint8Array.from({ length: 32 }, (_, index) => index)
  const text = new TextEncoder().encode('The quick brown fox jumps over the lazy dog')
  expect(bytesToHex(aesCtr(key, text))).toBe(
    'a435138e3bccf686cdd6f94327b5581d68d3cdfedf59eecd7b88c6437d5eb1edba26763f49fb190fe4f1d4',
  )
  expect(aesCtr(key, aesCtr(key, text))).toEqual(text)
})

test('a stored text comes back whole, under a new key each time', async () => {
  const text = '{"name":"Zoë’s café ☕"}'
  await LargeSecureStore.setItem('item', text)
  const first = [await secureStore.getItem('item'), await asyncStore.getItem('item')]
  expect(first[0]).toMatch(/^[0-9a-f]{64}$/)
  expect(hexToBytes(first[1]!)).toHaveLength(Buffer.byteLength(text))
  expect(await LargeSecureStore.getItem('item')).toBe(text)

  await LargeSecureStore.setItem('item', text)
  expect(await secureStore.getItem('item')).not.toBe(first[0])
  expect(await asyncStore.getItem('item')).not.toBe(first[1])

  await secureStore.removeItem('item')
  expect(await LargeSecureStore.getItem('item')).toBeNull()
  await LargeSecureStore.removeItem('item')
  await LargeSecureStore.removeItem('item')
  expect(await asyncStore.getItem('item')).toBeNull()
})

test('a text is decrypted once, however often it is read', async () => {
  await LargeSecureStore.setItem('session', 'text')
  const decode = jest.spyOn(TextDecoder.prototype, 'decode')
  for (let reads = 0; reads < 3; reads++) expect(await LargeSecureStore.getItem('session')).toBe('text')
  expect(decode).toHaveBeenCalledTimes(1)
})

test('a read during a write never finds half of it', async () => {
  await LargeSecureStore.setItem('session', 'before')
  const write = LargeSecureStore.setItem('session', 'after')
  expect(await LargeSecureStore.getItem('session')).toBe('after')
  await write
})

test('what a full disk refuses leaves what was stored before', async () => {
  jest.spyOn(console, 'error').mockImplementation()
  await LargeSecureStore.setItem('session', 'before')
  jest.spyOn(asyncStore, 'setItem').mockRejectedValueOnce(new Error('database or disk is full'))
  await expect(LargeSecureStore.setItem('session', 'after')).rejects.toThrow('disk is full')
  expect(await LargeSecureStore.getItem('session')).toBe('before')
})

test('over a slow line lists wait for their turn, however long, and an order goes at once', async () => {
  const sent: string[] = []
  const answers: (() => void)[] = []
  jest.spyOn(globalThis, 'fetch').mockImplementation((address, init) => {
    sent.push(/v1\/([^?]+)/.exec(String(address))![1]!)
    return new Promise((resolve, reject) => {
      init!.signal!.addEventListener('abort', () => reject(init!.signal!.reason))
      answers.push(() => resolve(Response.json([])))
    })
  })
  const sentAre = async (count: number) => {
    while (sent.length < count) await new Promise(setImmediate)
  }
  jest.useFakeTimers({ doNotFake: ['setImmediate', 'nextTick', 'queueMicrotask'] })
  try {
    const floors = Array.from({ length: 13 }, () => supabase.from('pos_floors').select('id'))
    const lists = Promise.all([supabase.rpc('sum_lists'), ...floors, supabase.rpc('online_orders')])
    await sentAre(3)
    expect(sent).toContain('rpc/sum_lists')
    const order = supabase.rpc('save_tickets_with_items', { p_saves: [] }).then()
    await sentAre(4)
    expect(sent.at(-1)).toBe('rpc/save_tickets_with_items')
    for (let count = 4; count <= 16; count += 3) {
      await sentAre(count)
      jest.advanceTimersByTime(5000)
      for (const answer of answers.splice(0)) answer()
    }
    expect((await lists).map(({ error }) => error)).toEqual(Array(15).fill(null))
    expect(sent.at(-1)).toBe('rpc/online_orders')
    await order
  } finally {
    jest.useRealTimers()
    jest.restoreAllMocks()
  }
})

test('when the line dies, the lists that wait for their turn fail with those under way', async () => {
  const breakOff: ((reason: Error) => void)[] = []
  const line = jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(() => new Promise((_, reject) => breakOff.push(reject)))
  const lists = Promise.all(Array.from({ length: 9 }, () => supabase.from('pos_floors').select('id')))
  while (breakOff.length < 3) await new Promise(setImmediate)
  reportNetworkState({ isConnected: true, isInternetReachable: false })
  for (const fail of breakOff) fail(new TypeError('fetch failed'))
  expect((await lists).every(({ error }) => isNoAnswer(error))).toBe(true)
  expect(line).toHaveBeenCalledTimes(3)
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  line.mockRestore()
})

test('the session survives on the device in ciphertext alone, and signing out removes it', async () => {
  const { email, password, userId } = await signUpOwner()
  const { data } = await supabase.auth.signInWithPassword({ email, password })
  const name = `sb-${new URL(backend.url).hostname.split('.')[0]}-auth-token`
  expect(await asyncStore.getItem(name)).toMatch(/^[0-9a-f]+$/)
  expect(JSON.parse((await LargeSecureStore.getItem(name))!)).toMatchObject({
    access_token: data.session!.access_token,
    user: { id: userId },
  })

  await supabase.auth.signOut({ scope: 'local' })
  expect(await asyncStore.getItem(name)).toBeNull()
  expect((await supabase.auth.getSession()).data.session).toBeNull()
})

test.each([2, -2])('a session lasts its hour on a device whose clock is %i hours ahead', async (hours) => {
  const { email, password } = await signUpOwner()
  const now = Date.now
  const clock = jest.spyOn(Date, 'now').mockImplementation(() => now() + hours * 3_600_000)
  const requests = jest.spyOn(globalThis, 'fetch')
  try {
    const { data } = await supabase.auth.signInWithPassword({ email, password })
    const secondsLeft = data.session!.expires_at! - Date.now() / 1000
    expect(Math.abs(secondsLeft - 3600)).toBeLessThan(60)
    await supabase.from('profiles').select('id').throwOnError()
    const renewals = requests.mock.calls.filter(([address]) => String(address).includes('refresh_token'))
    expect(renewals).toEqual([])
  } finally {
    clock.mockRestore()
    requests.mockRestore()
  }
})

const hotelPage = () =>
  new Response('<h1>Please log in</h1>', { status: 403, headers: { 'content-type': 'text/html' } })

test.each([
  { where: 'in an outage', answer: () => Promise.reject(new TypeError('fetch failed')) },
  { where: "behind a hotel's Wi-Fi", answer: async () => hotelPage() },
])(
  'a session that ended $where costs no refusal, and is renewed by the first request after it',
  async ({ answer }) => {
    const { email, password, userId } = await signUpOwner()
    const { data } = await supabase.auth.signInWithPassword({ email, password })
    const ended = { ...data.session!, expires_at: 1 }
    await LargeSecureStore.setItem(supabase.auth['storageKey'], JSON.stringify(ended))
    const read = () => supabase.from('profiles').select('id')

    // Each try takes as long as the client allows for a renewal.
    const { now } = Date
    let late = 0
    const clock = jest.spyOn(Date, 'now').mockImplementation(() => now() + late)
    const { fetch } = globalThis
    const line = jest.spyOn(globalThis, 'fetch').mockImplementation((address, init) => {
      if (!String(address).includes('refresh_token')) return fetch(address, init)
      late += 31_000
      return answer()
    })
    expect(isNoAnswer((await read()).error)).toBe(true)
    line.mockRestore()
    expect((await read().throwOnError()).data).toEqual([{ id: userId }])
    clock.mockRestore()
  },
)

test('over a dead line, the end of a session lets nobody wait longer than without it', async () => {
  const { email, password } = await signUpOwner()
  const { data } = await supabase.auth.signInWithPassword({ email, password })
  const ended = { ...data.session!, expires_at: 1 }
  await LargeSecureStore.setItem(supabase.auth['storageKey'], JSON.stringify(ended))

  const pace = 20
  const { now } = Date
  const { setTimeout: wait } = globalThis
  const begun = now()
  jest.spyOn(Date, 'now').mockImplementation(() => begun + (now() - begun) * pace)
  jest
    .spyOn(globalThis, 'setTimeout')
    .mockImplementation(((task: () => void, ms = 0) => wait(task, ms / pace)) as typeof wait)
  const line = jest.spyOn(globalThis, 'fetch').mockImplementation(async (_, init) => {
    const { signal } = init!
    if (!signal!.aborted) await new Promise((resolve) => signal!.addEventListener('abort', resolve))
    throw signal!.reason
  })
  try {
    for (const read of ['first', 'second']) {
      const askedAt = Date.now()
      const { error } = await supabase.from('profiles').select('id')
      expect([read, isNoAnswer(error), Date.now() - askedAt < 35_000]).toEqual([read, true, true])
    }
    await supabase.auth.getSession()
    expect(line.mock.calls.filter(([address]) => String(address).includes('/profiles'))).toEqual([])
  } finally {
    jest.restoreAllMocks()
  }
})

test('a read that the network drops fails at once, so that the data on the device can answer', async () => {
  const id = randomUUID()
  await addFault({ path: `/rest/v1/pos_floors*${id}`, status: 'drop' })
  const { data, error } = await supabase.from('pos_floors').select('id').eq('id', id)
  expect(data).toBeNull()
  expect(error?.message).toContain('fetch failed')
})

test('without settings the app still starts, and every call fails', async () => {
  const log = jest.spyOn(console, 'error').mockImplementation()
  const { REGISTER_SETTINGS } = globalThis as { REGISTER_SETTINGS?: object }
  Object.assign(globalThis, { REGISTER_SETTINGS: undefined })
  jest.resetModules()
  const { supabase: placeholder } = require('./supabase') as typeof import('./supabase')
  Object.assign(globalThis, { REGISTER_SETTINGS })

  expect((await placeholder.from('pos_floors').select('id')).error).not.toBeNull()
  expect((await placeholder.auth.signInWithPassword({ email: 'a@b.c', password: 'x' })).error).not.toBeNull()
  expect((await placeholder.auth.getSession()).data.session).toBeNull()
  expect(log).toHaveBeenCalledWith('Failed to initialize Supabase client:', expect.anything())
  log.mockRestore()
})

test('signs that the database cannot hold, as of a scanner or a cut-off emoji, do not stop a write', async () => {
  const { email, password } = await signUpOwner()
  await supabase.auth.signInWithPassword({ email, password })
  const first_name = 'A\0da 😀\\u0000'
  const { data } = await supabase
    .from('customers')
    .insert({ first_name, last_name: '😀'.slice(0, 1) })
    .select()
    .throwOnError()
  expect(data).toMatchObject([{ first_name: 'Ada 😀\\u0000', last_name: '' }])
})
