/*
 * Checks which outcomes `backendFetch` hands on, which it turns into a failure, and what it
 * reports to the clock and the network state. The first tests use a real local server, because a
 * body that breaks off or stalls needs a real connection. The later ones replace the global
 * `fetch` with ready answers and spy on the modules that are told.
 */
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

import { isNoAnswer } from '@/utils/errors'

import * as clock from './backend-clock'
import { backendFetch } from './backend-fetch'
import * as network from './device/network-state.node'

/** Answers 200 and the beginning of a list, then does this. */
async function askServerThat(goOn: (response: ServerResponse) => void) {
  // The callback runs once the first piece is written, so `goOn` acts in the middle of a body.
  const server = createServer((_, response) => response.write('[{"id":1}', () => goOn(response)))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  try {
    return await backendFetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}/auth/v1/user`)
  } finally {
    // `close` alone waits for open connections, and the stalled one would never end.
    server.close().closeAllConnections()
  }
}

afterEach(() => jest.restoreAllMocks())

test('a whole answer can be read', async () => {
  expect(await (await askServerThat((response) => response.end(']'))).json()).toEqual([{ id: 1 }])
})

test('a download that breaks off fails', async () => {
  await expect(askServerThat((response) => response.socket!.end())).rejects.toBeDefined()
})

test('a body that stalls fails at the limit', async () => {
  const timers = jest.spyOn(globalThis, 'setTimeout')
  // Runs the callback of the 20-second timer by hand instead of waiting. The path under
  // `/auth/v1/` gets this limit, not the one of 120 seconds.
  const reachLimit = () => timers.mock.calls.find(([, ms]) => ms === 20_000)![0]()
  await expect(askServerThat(reachLimit)).rejects.toMatchObject({ name: 'AbortError' })
})

test.each([200, 403, 511, 502])(
  'the page of a hotel or a gateway is no answer, with status %i',
  async (status) => {
    // On a database path a `date` header would teach the clock. This one would set it back to 1970
    // if the page were not turned away first.
    const page = {
      status,
      headers: { 'content-type': 'text/html; charset=utf-8', date: 'Thu, 01 Jan 1970 00:00:00 GMT' },
    }
    jest.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('<h1>Welcome to our Wi-Fi</h1>', page))
    const learn = jest.spyOn(clock, 'learnBackendTime')
    const failure = await backendFetch('http://127.0.0.1/rest/v1/rpc/save_ticket_with_items').catch(
      (error) => error,
    )
    expect(isNoAnswer(failure)).toBe(true)
    expect(learn).not.toHaveBeenCalled()
  },
)

const trouble = Response.json({ message: 'name resolution failed' }, { status: 503 })

test.each([
  { why: 'any answer', answer: async () => new Response('[]'), proves: true },
  { why: 'a refusal', answer: async () => Response.json({ code: '42501' }, { status: 403 }), proves: true },
  { why: 'trouble', answer: async () => trouble, proves: false },
  { why: 'no answer', answer: () => Promise.reject(new TypeError('Failed to fetch')), proves: false },
])('$why says whether the backend is there: $proves', async ({ answer, proves }) => {
  const [note, doubt] = [jest.spyOn(network, 'noteAnswer'), jest.spyOn(network, 'doubtBackend')]
  jest.spyOn(globalThis, 'fetch').mockImplementation(answer)
  await backendFetch('http://127.0.0.1/rest/v1/payments').catch(() => undefined)
  // Just one of the two may be called, and once. The doubt planned for after three seconds is
  // cleared when the call ends.
  expect([note.mock.calls.length, doubt.mock.calls.length]).toEqual(proves ? [1, 0] : [0, 1])
})
