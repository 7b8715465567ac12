import type { RecordedRequest } from '@test/http-stand-in'
import { type KenyanGateway, startKenyanGateway } from '@test/kenyan-gateway'

import { createHash } from 'node:crypto'

import { settings } from '@/constants/settings'

import {
  clearMobileMoneyAuthCache,
  isKenyanGatewayConfigured,
  MobileMoneyGatewayService,
  mobileMoneyGatewayService as client,
} from './gateway-service'

let gateway: KenyanGateway
beforeEach(async () => {
  gateway = await startKenyanGateway()
  await clearMobileMoneyAuthCache()
})
afterEach(() => {
  jest.restoreAllMocks()
  return gateway.close()
})

const phone = '254712345678'
const collect = (by = client) => by.initiateMpesaCollection(phone, 1500, 'R-1')
const signed = (serviceId: number, key: string) =>
  createHash('sha512').update(`${serviceId}1${phone}R-11500${key}`).digest('hex')

test.each([
  ['initiateAirtelCollection', 8, ',"AdditionalInfo":{"SenderShortcode":"394313"}'],
  ['initiateMpesaCollection', 10, ''],
  ['initiateMpesaDarajaPayout', 3, ',"AdditionalInfo":{"SenderShortcode":"394313"}'],
] as const)('%s is signed and sent under a token', async (operation, serviceId, more) => {
  expect(await client[operation](phone, 1500, 'R-1')).toEqual({
    success: true,
    data: { transactionId: 'TX-1' },
  })
  expect(gateway.sent('token')).toMatchObject([
    {
      path: '/pg/v1/oauth/token?grant_type=client_credentials',
      headers: { authorization: `Basic ${Buffer.from('duka:sîri').toString('base64')}` },
      json: { ClientId: 1 },
    },
  ])
  expect(gateway.sent('pay')).toMatchObject([
    {
      path: '/pg/v1/pay',
      headers: { authorization: 'Bearer token-1', signature: signed(serviceId, 'key-1') },
      text: `{"ServiceId":${serviceId},"AccountNumber":"${phone}","CurrencyCode":"KES","ClientId":1,"ReferenceNumber":"R-1","Amount":1500,"CurrentTimestamp":""${more}}`,
    },
  ])
})

test('a token serves over a restart, until the instant at which it expires', async () => {
  const start = Date.now()
  const now = jest.spyOn(Date, 'now').mockReturnValue(start)
  await collect()
  const restarted = new MobileMoneyGatewayService(settings.kenyanGateway)
  now.mockReturnValue(start + 30 * 60_000 - 1)
  await collect(restarted)
  expect(gateway.sent('token')).toHaveLength(1)
  now.mockReturnValue(start + 30 * 60_000)
  await collect(restarted)
  expect(gateway.sent('token')).toHaveLength(2)
})

test('a token that is refused before its time is replaced, once', async () => {
  await collect()
  gateway.answers.token = () => ({ body: { TokenDetails: { AccessToken: 'token-2', Key: 'key-2' } } })
  const isCurrent = ({ headers }: RecordedRequest) => headers.authorization === 'Bearer token-2'
  gateway.answers.status = gateway.answers.pay = (request) => (isCurrent(request) ? {} : { status: 401 })
  const [paid, checked] = await Promise.all([collect(), client.checkPaymentStatus('R-1')])
  expect([paid.success, checked.success, gateway.sent('token').length]).toEqual([true, true, 2])
  expect(gateway.sent('pay').at(-1)!.headers.signature).toBe(signed(10, 'key-2'))

  gateway.answers.pay = () => ({ status: 401, body: { message: 'Account closed' } })
  expect(await collect()).toMatchObject({ success: false, error: 'Account closed' })
  expect(gateway.sent('token')).toHaveLength(3)
})

test.each([
  { why: 'refused', answer: { status: 401 } },
  { why: 'answered without a token', answer: { body: { Key: 'k' } } },
  { why: 'answered with no JSON', answer: { body: '<html>' } },
])("where a token request is $why, the account's credentials serve for a minute", async ({ answer }) => {
  const start = Date.now()
  const now = jest.spyOn(Date, 'now').mockReturnValue(start)
  const { token } = gateway.answers
  gateway.answers.token = () => answer
  await collect()
  gateway.answers.token = token
  for (const later of [59_999, 60_000]) {
    now.mockReturnValue(start + later)
    await collect()
  }
  const direct = [`Bearer ${Buffer.from('duka:sîri').toString('base64')}`, signed(10, 'sîri')]
  expect(gateway.sent('pay').map(({ headers }) => [headers.authorization, headers.signature])).toEqual([
    direct,
    direct,
    ['Bearer token-1', signed(10, 'key-1')],
  ])
})

test('a token request that is cut off fails the payment, and the next asks again', async () => {
  const { token } = gateway.answers
  gateway.answers.token = () => 'drop'
  expect(await collect()).toEqual({ success: false, error: expect.any(String) })
  expect(gateway.sent('pay')).toEqual([])
  gateway.answers.token = token
  expect((await collect()).success).toBe(true)
  expect(gateway.sent('pay')[0]!.headers.authorization).toBe('Bearer token-1')
})

test('a token that comes without a key signs with the password', async () => {
  gateway.answers.token = () => ({ body: { access_token: 'token-2' } })
  await collect()
  expect(gateway.sent('pay')[0]!.headers.signature).toBe(signed(10, 'sîri'))
})

test('a preset token and key are an account of their own, and need no request', async () => {
  const { auth } = settings.kenyanGateway
  auth.password = ''
  expect(isKenyanGatewayConfigured()).toBe(false)
  Object.assign(auth, { presetAccessToken: 'preset', presetApiKey: 'key-2' })
  expect(isKenyanGatewayConfigured()).toBe(true)
  await collect()
  expect(gateway.sent('token')).toEqual([])
  expect(gateway.sent('pay')[0]!.headers).toMatchObject({
    authorization: 'Bearer preset',
    signature: signed(10, 'key-2'),
  })
})

test.each([
  { answer: { status: 400, body: { message: 'No such wallet' } }, error: 'No such wallet', statusCode: 400 },
  { answer: { status: 503 }, error: 'M-Pesa payment initiation failed', statusCode: 503 },
  { answer: { body: 'Busy' }, error: expect.stringContaining('JSON') },
])('a payment that is not accepted says why: $error', async ({ answer, ...result }) => {
  gateway.answers.pay = () => answer
  expect(await collect()).toMatchObject({ success: false, ...result })
})

test('an account check is unsigned, and an unknown status has no error text', async () => {
  gateway.answers.pay = gateway.answers.status = () => ({ status: 404 })
  expect(await client.performAirtelKYC(phone)).toEqual({
    success: false,
    error: 'KYC verification failed',
    statusCode: 404,
  })
  const [check] = gateway.sent('pay')
  expect(check!.json).toEqual({
    serviceId: 9,
    clientId: 1,
    additionalInfo: { stage: 'kyc', phoneNumber: phone },
  })
  expect(check!.headers.signature).toBeUndefined()
  expect(await client.checkPaymentStatus('../pay?x')).toEqual({ success: false, data: {}, statusCode: 404 })
  expect(gateway.sent('status')[0]!.path).toBe('/pg/v1/status/..%2Fpay%3Fx')
})

test.each([
  [{ Result: { ResultCode: '0', Amount: '150.50' } }, { isSuccess: true, amount: 150.5 }],
  [{ ResultCode: 0 }, { isSuccess: true, resultCode: 0, amount: 0 }],
  [{ ResultCode: '00' }, { isSuccess: false }],
  [{}, { isSuccess: false, resultCode: '', externalReference: '' }],
])('the callback %j', (payload, result) => {
  expect(client.processCallback(payload)).toMatchObject(result)
})
