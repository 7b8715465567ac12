/*
 * Runs the wait for a Snippe payment against a small HTTP server on this machine, which answers
 * with the statuses that a test lays down. The provider settings are pointed at that server before
 * any test starts. The table follows one series of polls per case, with a pause that returns at
 * once. The last test records one paid reference twice and expects the same sale both times.
 */
import { openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

import { operator } from '@test/backend'
import { readPaymentSuccessParams } from './payment-success-params'
import { recordPayment } from './record-payment'
import { waitForSnippePayment } from './snippe-payment'

// A gateway that tells how far a payment is: one status for each time that it is asked, the last one for ever
let statuses: string[] = []
const asked: string[] = []
const gateway = createServer((request, response) => {
  asked.push(request.url!)
  // Keeps the last status in the list: 'pending', 'Completed' answers pending once, then Completed
  // to every later request.
  const status = statuses.length > 1 ? statuses.shift() : statuses[0]
  response.end(JSON.stringify({ data: { status } }))
})

beforeAll(async () => {
  jest.spyOn(console, 'log').mockImplementation()
  // Port 0 lets the system choose a free port. The number is known only once the server listens,
  // so the settings that contain it are built afterwards.
  await new Promise<void>((resolve) => gateway.listen(0, '127.0.0.1', resolve))
  const config = { api_key: 'sk-1', base_url: `http://127.0.0.1:${(gateway.address() as AddressInfo).port}` }
  const context = { country_code: 'TZ', provider: 'snippe', context: 'checkout' }
  const user_id = await signInNewOwner()
  await operator()
    .from('payment_provider_settings')
    .insert({ ...context, user_id, config })
    .throwOnError()
})
afterAll(() => new Promise((resolve) => gateway.close(resolve)))

const byPhone = { snippePaymentReference: 'SN-1' }
const session = { snippeSessionReference: 'SE-1' }

// 'Completed' counts as paid despite its capital, and 'voided' is no refusal, so polling goes on.
// The limit of 36 polls with 5 seconds after each comes to three minutes. The last case has a
// reference of the wrong kind and must fail before the gateway is asked.
test.each([
  { kind: 'snippe_mobile', params: byPhone, statuses: ['pending', 'Completed'], polls: 2, outcome: 'SN-1' },
  { kind: 'snippe_session', params: session, statuses: ['voided', 'completed'], polls: 2, outcome: 'SE-1' },
  {
    kind: 'snippe_mobile',
    params: byPhone,
    statuses: ['pending', 'pending', 'cancelled'],
    polls: 3,
    outcome: 'Snippe mobile payment cancelled.',
  },
  {
    kind: 'snippe_session',
    params: session,
    statuses: ['expired'],
    polls: 1,
    outcome: 'Snippe payment expired.',
  },
  {
    kind: 'snippe_mobile',
    params: byPhone,
    statuses: ['pending'],
    polls: 36,
    outcome: 'Snippe mobile payment confirmation timed out.',
  },
  {
    kind: 'snippe_mobile',
    params: session,
    statuses: [],
    polls: 0,
    outcome: 'Missing Snippe payment reference.',
  },
] as const)(
  '$kind, polls: $polls, outcome: $outcome',
  async ({ kind, params, polls, outcome, ...answers }) => {
    statuses = [...answers.statuses]
    asked.length = 0
    const waited: number[] = []
    const wait = async (ms: number) => void waited.push(ms)
    // Turns both endings into a string, so one expected value serves for a reference and for an
    // error message.
    const payment = waitForSnippePayment(kind, params, wait).then(
      ({ reference }) => reference,
      (error: Error) => error.message,
    )
    expect(await payment).toBe(outcome)
    expect(asked).toHaveLength(polls)
    // Also holds for an empty list, as when the first answer settles the payment.
    expect(waited.every((ms) => ms === 5000)).toBe(true)
  },
)

test('what a customer has paid once is one sale, never refused, however often it is handed over', async () => {
  statuses = ['completed']
  openShop()
  // Locked since the customer was asked to pay
  usePosRuntimePolicyStore.setState({ terminalLocked: true })
  const payment = { ...byPhone, amount: '500', paymentType: 'M-Pesa', pending: 'snippe_mobile' }
  // Each hand-over gets a new clientTxnId, so that id cannot be what makes the two one sale.
  const handOver = () => ({ ...readPaymentSuccessParams(payment), clientTxnId: randomUUID() })
  const sale = await recordPayment(handOver())
  expect(sale).toMatchObject({ reference: 'SN-1', payment: { id: expect.any(Number) } })
  expect(await recordPayment(handOver())).toEqual(sale)
})
