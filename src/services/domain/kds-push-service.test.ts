import { failNext, signInNewOwner } from '@test/owner-session'
import { type StandIn, startStandIn } from '@test/http-stand-in'

import { settings } from '@/constants/settings'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { sendKdsTicketPush } from './kds-push-service'

const [harbour, market] = [randomUUID(), randomUUID()]
let relay: StandIn
let userId: string

const register = (...displays: [token: string, location: string | null][]) =>
  supabase
    .from('kds_push_tokens')
    .insert(displays.map(([token, location_id]) => ({ token, location_id })))
    .throwOnError()

const push = (locationId: string | null, ticketName = '') =>
  sendKdsTicketPush({ userId, locationId, ticketId: 'ticket', ticketName })

beforeEach(async () => {
  for (const method of ['log', 'warn'] as const) jest.spyOn(console, method).mockImplementation()
  relay = await startStandIn()
  settings.pushRelayUrl = `${relay.url}/`
  userId = await signInNewOwner()
})
afterEach(async () => {
  jest.restoreAllMocks()
  await relay.close()
})

test.each([
  {
    locationId: harbour,
    name: 'Table 4',
    tokens: ['harbour', 'everywhere'],
    body: 'Table 4 is ready for prep',
  },
  {
    locationId: null,
    name: '',
    tokens: ['harbour', 'market', 'everywhere'],
    body: 'A new ticket was created',
  },
])('one request reaches $tokens', async ({ locationId, name, tokens, body }) => {
  await register(['harbour', harbour], ['market', market], ['', null], ['everywhere', null])
  await push(locationId, name)
  const message = {
    title: 'New ticket received',
    body,
    sound: 'default',
    priority: 'high',
    channelId: 'kds-tickets',
  }
  expect(relay.requests).toMatchObject([
    {
      method: 'POST',
      path: '/--/api/v2/push/send',
      headers: { 'content-type': 'application/json' },
      text: JSON.stringify(
        tokens.map((to) => ({ to, ...message, data: { ticketId: 'ticket', locationId } })),
      ),
    },
  ])
})

test('the displays are asked for once, not at each ticket', async () => {
  await register(['harbour', harbour])
  const fetch = jest.spyOn(globalThis, 'fetch')
  for (let ticket = 0; ticket < 3; ticket++) await push(harbour)
  expect(relay.requests).toHaveLength(3)
  expect(fetch.mock.calls.filter(([address]) => String(address).includes('kds_push_tokens'))).toHaveLength(1)
})

test('without a display here, nothing is sent', async () => {
  await register(['market', market], ['', harbour])
  await push(harbour)
  expect(relay.requests).toEqual([])
  expect(console.warn).not.toHaveBeenCalled()
})

test.each([
  { why: 'the backend refuses', arrange: () => failNext(userId, 'GET', 'kds_push_tokens') },
  { why: 'the relay is cut off', arrange: () => relay.answerWith(() => 'drop') },
  {
    why: 'the answer is no JSON',
    arrange: () => relay.answerWith(() => ({ status: 502, body: 'Bad gateway' })),
  },
  { why: 'no relay is set', arrange: () => (settings.pushRelayUrl = '') },
])('only a warning when $why', async ({ arrange }) => {
  await register(['harbour', harbour])
  await arrange()
  await push(harbour)
  expect(console.warn).toHaveBeenCalledWith('[KDS Push] Failed to send push', expect.anything())
})
