import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'

import { operator } from '@test/backend'
import { signInNewOwner } from '@test/owner-session'
import { fetchSnippeJson } from './snippe-request'
import {
  createSnippeMobilePayment,
  createSnippeSession,
  fetchSnippePaymentStatus,
  fetchSnippeSessionStatus,
  getSnippeConfigHealth,
  isTanzaniaUser,
  normalizeTzPhone,
} from './snippe-service'

interface Received {
  endpoint: string
  headers: IncomingHttpHeaders
  body: unknown
}

// A gateway that answers what the test has laid out, in order, and keeps what it was asked
const answers: [status: number, body: unknown][] = []
const received: Received[] = []
const gateway = createServer((request, response) => {
  const chunks: Buffer[] = []
  request.on('data', (chunk) => chunks.push(chunk))
  request.on('end', () => {
    if (request.url === '/silent') return
    const text = Buffer.concat(chunks).toString()
    received.push({
      endpoint: `${request.method} ${request.url}`,
      headers: request.headers,
      body: text && JSON.parse(text),
    })
    const [status, body] = answers.shift() ?? [404, 'nothing laid out']
    response.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body))
  })
})

let owner: string
let baseUrl: string
const log = jest.spyOn(console, 'warn').mockImplementation()

/** The operator enters the gateway's settings; "checkout" is what a sale uses. */
async function configure(context: string, config: Record<string, unknown>) {
  const row = { user_id: owner, country_code: 'TZ', provider: 'snippe', context, config }
  const conflict = { onConflict: 'user_id,country_code,context,provider' }
  const { error } = await operator().from('payment_provider_settings').upsert(row, conflict)
  if (error) throw error
}

beforeAll(async () => {
  await new Promise<void>((resolve) => gateway.listen(0, '127.0.0.1', resolve))
  baseUrl = `http://127.0.0.1:${(gateway.address() as AddressInfo).port}`
  owner = await signInNewOwner()
  const config = { api_key: ' sk-1 ', base_url: baseUrl, webhook_url: 'https://shop.example/hook' }
  await configure('checkout', {
    ...config,
    redirect_url: 'https://shop.example',
    allowed_methods: ['card', 'bank'],
  })
  await configure('bare', { api_key: 'sk-2', base_url: baseUrl, webhook_url: ' ', allowed_methods: [] })
})
afterAll(() => new Promise((resolve) => gateway.close(resolve)))
beforeEach(() => {
  received.length = 0
  answers.length = 0
  log.mockClear()
})

const phoneRequest = {
  amount: 1500.5,
  context: 'checkout',
  phoneNumber: '0712 345 678',
  customer: { firstname: 'Asha', lastname: 'Juma', email: 'asha@example.com' },
  idempotencyKey: ` ${'k'.repeat(30)} `,
}

test.each([
  ['0712 345 678', '255712345678'],
  ['+255 712 345 678', '255712345678'],
  ['712345678', '712345678'],
  // Of customers whose number was typed whole behind the country's code.
  ['+255 0712 345 678', '255712345678'],
  ['+255 +255712345678', '255712345678'],
  [' + ', ''],
])('a phone request to "%s" goes to "%s"', (stored, asked) => {
  expect(normalizeTzPhone(stored)).toBe(asked)
})

test('a phone request asks for whole shillings, once a key', async () => {
  answers.push([201, { data: { reference: 'SN-1', status: 'pending' } }])
  expect(await createSnippeMobilePayment(phoneRequest)).toEqual({ reference: 'SN-1', status: 'pending' })
  expect(received).toMatchObject([
    {
      endpoint: 'POST /v1/payments',
      headers: {
        authorization: 'Bearer sk-1',
        'x-api-key': 'sk-1',
        'content-type': 'application/json',
        'idempotency-key': 'k'.repeat(30),
      },
      body: {
        payment_type: 'mobile',
        details: { amount: 1501, currency: 'TZS' },
        phone_number: '255712345678',
        customer: phoneRequest.customer,
        metadata: {},
        webhook_url: 'https://shop.example/hook',
      },
    },
  ])
})

test('what is not configured or filled in is not sent', async () => {
  answers.push([200, { data: { reference: 7 } }])
  const bare = {
    ...phoneRequest,
    amount: NaN,
    context: 'bare',
    phoneNumber: '+255 712 345 678',
    idempotencyKey: '  ',
  }
  expect(await createSnippeMobilePayment(bare)).toEqual({ reference: '7', status: 'pending' })
  const [{ headers, body }] = received as [Received]
  expect(headers).not.toHaveProperty('idempotency-key')
  expect(body).not.toHaveProperty('webhook_url')
  expect(body).toMatchObject({ details: { amount: 0 }, phone_number: '255712345678' })
})

test.each([
  {
    context: 'checkout',
    settings: {
      allowed_methods: ['card'],
      webhook_url: 'https://shop.example/hook',
      redirect_url: 'https://shop.example',
    },
  },
  { context: 'bare', settings: { allowed_methods: ['mobile_money', 'qr'] } },
])('a hosted checkout follows the settings of "$context"', async ({ context, settings }) => {
  answers.push([200, { data: { reference: 'CS-1', checkout_url: 'https://pay.example/1', status: 'OPEN' } }])
  const session = await createSnippeSession({ amount: 1500.49, context })
  expect(session).toEqual({ reference: 'CS-1', checkoutUrl: 'https://pay.example/1', status: 'OPEN' })
  const sale = { amount: 1500, currency: 'TZS', description: 'Zolva POS payment', metadata: {} }
  expect(received).toMatchObject([{ endpoint: 'POST /api/v1/sessions' }])
  expect(received[0]!.body).toEqual({ ...sale, ...settings })
})

test.each([
  { answer: { data: { status: 'COMPLETED' } }, status: 'completed' },
  { answer: { data: {} }, status: 'pending' },
  { answer: {}, status: 'pending' },
  { answer: '<html>', status: 'pending' },
])('the status answer $answer reads "$status"', async ({ answer, status }) => {
  answers.push([200, answer], [200, answer])
  expect(await fetchSnippePaymentStatus('SN-1', 'checkout')).toBe(status)
  expect(await fetchSnippeSessionStatus('../CS 1')).toBe(status)
  expect(received.map(({ endpoint }) => endpoint)).toEqual([
    'GET /v1/payments/SN-1',
    'GET /api/v1/sessions/..%2FCS%201',
  ])
  expect(received[0]!.headers).toMatchObject({ authorization: 'Bearer sk-1', 'x-api-key': 'sk-1' })
})

const refusal = { code: 4001, error_code: 'VAL_2', message: 'Bad phone' }

test.each([
  {
    why: 'busy, then accepted',
    laidOut: [
      [500, ''],
      [201, { data: 1 }],
    ],
    waits: [400],
    result: { data: 1 },
  },
  {
    why: 'busy all along',
    laidOut: [
      [429, ''],
      [503, ''],
      [503, ''],
    ],
    waits: [400, 800],
    error: 'Snippe error (503/unknown_error): Snippe request failed',
  },
  {
    why: 'refused',
    laidOut: [[400, refusal]],
    waits: [],
    error: 'Snippe error (4001/VAL_2): Bad phone',
  },
  {
    why: 'the processor failed',
    laidOut: [[422, { error_code: 'PAY_001', data: { message: 'Try later' } }]],
    waits: [],
    error:
      'Snippe error PAY_001: Try later. Check that Idempotency-Key is <= 30 chars or retry for transient processor issues.',
  },
])('a request that is $why waits $waits', async ({ laidOut, waits, result, error }) => {
  answers.push(...(laidOut as typeof answers))
  const waited: number[] = []
  const wait = async (ms: number) => void waited.push(ms)
  const outcome = fetchSnippeJson(baseUrl, {}, wait)
  if (error) await expect(outcome).rejects.toThrow(new Error(error))
  else expect(await outcome).toEqual(result)
  expect(waited).toEqual(waits)
  expect(answers).toEqual([])
})

test('a gateway that never answers keeps no cashier waiting', async () => {
  gateway.once('request', () => jest.runOnlyPendingTimers())
  jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate', 'queueMicrotask'] })
  try {
    await expect(fetchSnippeJson(`${baseUrl}/silent`, {})).rejects.toThrow('Snippe did not answer in time.')
  } finally {
    jest.useRealTimers()
  }
})

test.each([
  {
    why: 'a key over 30 characters',
    request: { ...phoneRequest, idempotencyKey: 'k'.repeat(31) },
    error: 'Snippe idempotency key is too long (31). Maximum allowed is 30.',
  },
  {
    why: 'no settings',
    request: { ...phoneRequest, context: 'none' },
    error: 'Snippe API key is not configured.',
  },
])('$why stops a phone request before it is sent', async ({ request, error }) => {
  await expect(createSnippeMobilePayment(request)).rejects.toThrow(new Error(error))
  expect(received).toEqual([])
})

test('an answer that names no payment is a failure', async () => {
  answers.push([200, '<html>'], [200, { data: { reference: 'CS-1' } }])
  await expect(createSnippeMobilePayment(phoneRequest)).rejects.toThrow(
    'Snippe mobile payment response is missing reference',
  )
  await expect(createSnippeSession(phoneRequest)).rejects.toThrow(
    'Snippe session response is missing required fields',
  )
})

test('a key that no header takes is refused without being quoted', async () => {
  await configure('pasted', { api_key: 'sk\u200b-3', base_url: baseUrl })
  await expect(createSnippeMobilePayment({ ...phoneRequest, context: 'pasted' })).rejects.toThrow(
    new Error('Snippe API key is not valid.'),
  )
})

test('the health check names what an operator still has to enter', async () => {
  expect(await getSnippeConfigHealth()).toEqual({ available: true, missing: [] })
  expect(await getSnippeConfigHealth('bare')).toEqual({ available: false, missing: ['webhook_url'] })
  expect(await getSnippeConfigHealth('none')).toEqual({
    available: false,
    missing: ['api_key', 'webhook_url'],
  })
})

test('only a business in Tanzania is a Tanzanian one', async () => {
  const moveTo = (country_id: string) => operator().from('profiles').upsert({ id: owner, country_id })
  await moveTo('TZ')
  expect(await isTanzaniaUser(owner)).toBe(true)
  await moveTo('KE')
  expect(await isTanzaniaUser(owner)).toBe(false)
  expect(await isTanzaniaUser('nobody')).toBe(false)
  expect(log).toHaveBeenCalledWith('[snippe-service] Failed to load profile country:', expect.any(String))
})
