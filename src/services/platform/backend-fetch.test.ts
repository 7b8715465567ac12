import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

import { isNoAnswer } from '@/utils/errors'

import { backendFetch } from './backend-fetch'
import * as network from './device/network-state'
import { supabase } from './supabase'

/** Answers 200 and the beginning of a list, then does this. */
async function askServerThat(goOn: (response: ServerResponse) => void) {
  const server = createServer((_, response) => response.write('[{"id":1}', () => goOn(response)))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  try {
    return await backendFetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}/auth/v1/user`)
  } finally {
    server.close().closeAllConnections()
  }
}

afterEach(() => jest.restoreAllMocks())

test('a whole answer can be read', async () => {
  expect(await (await askServerThat((response) => response.end(']'))).json()).toEqual([{ id: 1 }])
})

test('a page that stands in for the database is no answer of it', async () => {
  const page = (status: number) =>
    new Response('<h1>Bad gateway</h1>', { status, headers: { 'content-type': 'text/html' } })
  for (const status of [200, 504]) {
    jest.spyOn(globalThis, 'fetch').mockResolvedValueOnce(page(status))
    const { error } = await supabase.from('pos_taxes').select('id')
    expect(isNoAnswer(error)).toBe(true)
  }
})

test('a download that breaks off fails', async () => {
  await expect(askServerThat((response) => response.socket!.end())).rejects.toBeDefined()
})

test('a body that stalls fails at the limit', async () => {
  const timers = jest.spyOn(globalThis, 'setTimeout')
  const reachLimit = () => timers.mock.calls.find(([, ms]) => ms === 20_000)![0]()
  await expect(askServerThat(reachLimit)).rejects.toMatchObject({ name: 'AbortError' })
})

test('a device over a line that does not answer looks once whether it is still online, and not for quick ones', async () => {
  const look = jest.spyOn(network, 'lookForBackend')
  const timers = jest.spyOn(globalThis, 'setTimeout')
  await askServerThat((response) => response.end(']'))
  expect(look).not.toHaveBeenCalled()
  const wait = (response: ServerResponse) => {
    for (const [task, ms] of timers.mock.calls) if (ms === 3000) task()
    response.end(']')
  }
  await Promise.all([askServerThat(wait), askServerThat(wait)])
  expect(look).toHaveBeenCalledTimes(1)
})
