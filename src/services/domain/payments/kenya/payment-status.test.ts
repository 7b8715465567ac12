import { aResult, type KenyanGateway, resultOf, startKenyanGateway } from '@test/kenyan-gateway'
import { failNext, openShop, signInNewOwner } from '@test/owner-session'
import { aSoda, readStock, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { until } from '@test/until'

import { supabase } from '@/services/platform/supabase'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

import { syncPendingOfflinePayments } from '../offline-payment-sync'
import {
  manuallyProcessCallback,
  pollPaymentStatus,
  processWebhookCallback,
  settlePendingMobileMoneyPayments,
} from './payment-status'
import { recordMobileMoneyPayment } from './record-payment'

let gateway: KenyanGateway
let owner: string
let soda: ReturnType<typeof aSoda>

beforeEach(async () => {
  gateway = await startKenyanGateway()
  owner = await signInNewOwner()
  openShop()
  usePosRuntimePolicyStore.setState(({ decision }) => ({
    decision: { ...decision, mode: 'online-verified' },
  }))
  soda = aSoda(owner)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
})
afterEach(() => gateway.close())

const readSales = async () => (await supabase.from('payments').select().throwOnError()).data
const readStatus = async () => (await readSales())[0]?.payment_status

/** A sale whose customer has yet to answer. */
const record = () =>
  recordMobileMoneyPayment({
    amount: 2000,
    cartItems: [sodas(soda, 2)],
    provider: 'mpesa',
    phoneNumber: '254712345678',
    reference: `MPESA-${Date.now()}`,
    orderId: 'TX-1',
  })

test('a sale that fails gives its stock back, once; paid after all, it takes it', async () => {
  const { reference } = await record()
  for (const [code, stock] of [
    ['1032', 10],
    ['1032', 10],
    ['0', 8],
    ['0', 8],
    ['1', 10],
  ] as const) {
    await processWebhookCallback(aResult(reference, code))
    expect(await readStock(soda.variation.id)).toBe(stock)
  }
})

test.each([
  { why: 'paid', body: (own: string) => aResult(own, '0'), status: 'completed' },
  { why: 'paid, by its order id', body: () => aResult('TX-1', 0), status: 'completed' },
  { why: 'refused', body: (own: string) => aResult(own, '1032'), status: 'failed' },
  { why: 'an empty answer', body: () => ({}), status: 'pending' },
  {
    why: 'no result yet',
    body: (own: string) => ({ ExternalReference: own }),
    status: 'pending',
  },
  { why: 'a result for nobody', body: () => ({ ResultCode: '0' }), status: 'pending' },
  { why: 'another payment', body: () => aResult('TX-2', '0'), status: 'pending' },
  {
    why: 'another amount',
    body: (own: string) => aResult(own, '0', { Amount: 19 }),
    status: 'pending',
  },
])('a poll and a callback: $why', async ({ body, status }) => {
  const phoneRequest = await record()
  gateway.answers.status = () => ({ body: body(phoneRequest.reference) })
  const polled = await pollPaymentStatus(phoneRequest.reference, 1, 1)
  expect(polled.status).toBe(status === 'pending' ? 'timeout' : status)
  expect(await readStatus()).toBe(status)

  await supabase
    .from('payments')
    .update({ payment_status: 'pending' })
    .eq('reference', phoneRequest.reference)
  expect(await processWebhookCallback(body(phoneRequest.reference))).toBe(status !== 'pending')
  expect(await readStatus()).toBe(status)
})

test('a sale that the backend refused at first, and that was paid late, is settled once it is there', async () => {
  await failNext(owner, 'POST', 'rpc/sync_offline_payment')
  await record()
  expect(await readSales()).toEqual([])
  gateway.answers.status = resultOf('0')
  await syncPendingOfflinePayments(owner)
  await settlePendingMobileMoneyPayments(owner)
  await until(async () => (await readStatus()) === 'completed')
  expect(await readSales()).toMatchObject([{ callback_status: 'Success', response_code: null }])
})

test('a result entered by hand may be "00"', async () => {
  const { reference } = await record()
  expect(await manuallyProcessCallback('unknown', '00', 'Paid', 'QX1')).toBe(false)
  expect(await manuallyProcessCallback(reference, '00', 'Paid', 'QX1')).toBe(true)
  expect(await readSales()).toMatchObject([{ payment_status: 'completed', provider_reference: 'QX1' }])
})
