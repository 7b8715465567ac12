import { aResult, type KenyanGateway, resultOf, startKenyanGateway } from '@test/kenyan-gateway'
import { failNext, openShop, signInNewOwner } from '@test/owner-session'
import { aSoda, readStock, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { until } from '@test/until'

import { createCart } from '@/services/domain/cart/cart-store'
import {
  manuallyProcessCallback,
  pollPaymentStatus,
  processWebhookCallback,
} from '@/services/domain/payments/kenya/payment-status'
import { isKenyanNumber, toKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { getDebugLogs } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { checkLeftPushes } from './follow-pushes'
import { payByKenyanPush } from './kenyan-push'
import { listPushes, type PushSale } from './kept-pushes'

const [alert, handOver] = [jest.fn(), jest.fn()]
const split = useSplitPaymentStore.getState()
let gateway: KenyanGateway
let owner: string
let sale: PushSale
let variationId: string
let till: { cart: ReturnType<typeof createCart>; alert: typeof alert }

beforeEach(async () => {
  jest.clearAllMocks()
  gateway = await startKenyanGateway()
  owner = await signInNewOwner()
  openShop()
  usePosRuntimePolicyStore.setState(({ decision }) => ({
    decision: { ...decision, mode: 'online-verified' },
  }))
  useCheckoutSettingsStore.setState({ allowOutOfStockSales: false })
  const soda = aSoda(owner)
  variationId = soda.variation.id
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  const cartItems = [{ id: 'line', ...sodas(soda, 2) }] as unknown as CartLine[]
  const method = { paymentType: 'M-Pesa Kenya', paymentMethod: 'M-Pesa Kenya' }
  sale = { ...method, customerName: '', phone: '254712345678', amount: 1900, discount: 100, cartItems }
  till = { cart: createCart(), alert }
  till.cart.setState({ items: cartItems, total: 1900 })
})
afterEach(() => {
  split.reset()
  return gateway.close()
})

const readSales = async () =>
  (await supabase.from('payments').select('*, payment_items(*)').order('id').throwOnError()).data
const readStatus = async () => (await readSales())[0]?.payment_status
const told = () => alert.mock.calls.map(([title]) => title)
const lastReference = () => (gateway.sent('pay').at(-1)!.json as { ReferenceNumber: string }).ReferenceNumber
const restart = () => void (till = { cart: createCart(), alert })

/** "Initiate Payment", to the end of its wait. `meanwhile` is what happens in each pause. */
const press = (meanwhile: () => unknown = () => undefined) =>
  payByKenyanPush(
    sale,
    'mpesa',
    till,
    { isShown: () => true, handOver },
    async () => void (await meanwhile()),
  )

/** The sale is recorded, and the customer has not answered. */
async function pay() {
  await press(() => until(readStatus))
  alert.mockClear()
  return { reference: lastReference() }
}

async function pressUnanswered() {
  const { pay: accept } = gateway.answers
  gateway.answers.pay = () => 'drop'
  await expect(press()).rejects.toThrow('No connection')
  gateway.answers.pay = accept
}

test.each(['0712345678', '712345678', '254712345678', '+254 712 345 678'])(
  '%s is a Kenyan number',
  (typed) => {
    expect([toKenyanNumber(typed), isKenyanNumber(typed)]).toEqual(['254712345678', true])
  },
)

test('an accepted push is a pending sale, which cannot be charged again', async () => {
  const { reference } = await pay()
  expect(till.cart.getState().items).toEqual([])
  expect(reference).toMatch(/^MPESA-\d{13}-\d{1,4}$/)
  expect(await readSales()).toMatchObject([
    {
      ...{ reference, amount: 1900, discount_amount: 100, mobile_no: sale.phone, client_username: owner },
      ...{ api_source: 'MOBILE_MONEY_GATEWAY', payment_method: 'M-Pesa Kenya', payment_status: 'pending' },
      provider_reference: 'TX-1',
      provider_metadata: { provider: 'mpesa', response: { transactionId: 'TX-1' } },
      payment_items: [{ quantity: 2, total_price: 2000 }],
    },
  ])
  const log = JSON.stringify(await getDebugLogs())
  expect([log.includes('****5678'), log.includes(sale.phone)]).toEqual([true, false])
})

test.each([
  { why: 'at the next press', goOn: () => press(), says: [] },
  {
    why: 'by itself after a restart',
    goOn: () => (restart(), checkLeftPushes(till)),
    says: ['Payment Successful'],
  },
])('a push whose answer was lost and that was paid is recorded $why', async ({ goOn, says }) => {
  await pressUnanswered()
  gateway.answers.status = resultOf('0')
  await goOn()
  await checkLeftPushes(till)
  await until(readStatus)
  expect(gateway.sent('pay')).toHaveLength(1)
  expect(await readSales()).toMatchObject([{ payment_status: 'completed', payment_items: [{ quantity: 2 }] }])
  expect(told()).toEqual(says)
})

test('nothing is pushed while the gateway cannot tell about the last push', async () => {
  await pressUnanswered()
  gateway.answers.status = () => ({ status: 503 })
  await expect(press()).rejects.toThrow('Status check failed')
  expect(gateway.sent('pay')).toHaveLength(1)
})

test('of two pushes the one that is paid first is the sale, and the other is money to give back', async () => {
  await pressUnanswered()
  const first = lastReference()
  gateway.answers.status = () => ({ status: 404, body: 'Not found' })
  await press(() => {
    gateway.answers.status = () => ({ body: aResult(first, '0') })
    return checkLeftPushes(till)
  })
  await until(readStatus)
  gateway.answers.status = resultOf('0')
  await checkLeftPushes(till)
  await until(async () => (await readSales()).length > 1)
  expect(await readSales()).toMatchObject([
    { reference: first, payment_status: 'completed' },
    { reference: lastReference(), payment_status: 'Paid Twice', payment_items: [] },
  ])
})

test('a sale that fails after a restart says so and gives its stock back, once; paid after all, it takes it', async () => {
  const { reference } = await pay()
  restart()
  gateway.answers.status = resultOf('1032')
  await checkLeftPushes(till)
  expect([told(), listPushes(), await readStatus()]).toEqual([['Payment Not Completed'], [], 'failed'])
  for (const [code, stock] of [
    ['1032', 10],
    ['0', 8],
    ['0', 8],
    ['1', 10],
  ] as const) {
    await processWebhookCallback(aResult(reference, code))
    expect(await readStock(variationId)).toBe(stock)
  }
})

test('the customer is not asked to pay what is not in stock', async () => {
  sale.cartItems[0]!.quantity = 11
  await expect(press()).rejects.toThrow(/stock/i)
  expect(gateway.sent('pay')).toEqual([])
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
  const push = await pay()
  gateway.answers.status = () => ({ body: body(push.reference) })
  const polled = await pollPaymentStatus(push.reference, 1, 1)
  expect(polled.status).toBe(status === 'pending' ? 'timeout' : status)
  expect(await readStatus()).toBe(status)

  await supabase.from('payments').update({ payment_status: 'pending' }).eq('reference', push.reference)
  expect(await processWebhookCallback(body(push.reference))).toBe(status !== 'pending')
  expect(await readStatus()).toBe(status)
})

test('a sale that the backend refused at first, and that was paid late, is settled by the next sync run', async () => {
  await failNext(owner, 'POST', 'rpc/sync_offline_payment')
  await press()
  expect(await readSales()).toEqual([])
  gateway.answers.status = resultOf('0')
  await syncService.syncDataForUser(owner)
  await until(async () => (await readStatus()) === 'completed')
  expect(await readSales()).toMatchObject([{ callback_status: 'Success', response_code: null }])
})

test('a result entered by hand may be "00"', async () => {
  const { reference } = await pay()
  expect(await manuallyProcessCallback('unknown', '00', 'Paid', 'QX1')).toBe(false)
  expect(await manuallyProcessCallback(reference, '00', 'Paid', 'QX1')).toBe(true)
  expect(await readSales()).toMatchObject([{ payment_status: 'completed', provider_reference: 'QX1' }])
})

describe('a part of a split', () => {
  beforeEach(() => split.startEqual(3800, 2, { cartItems: sale.cartItems }))

  test('is not paid by a refusal', async () => {
    await expect(press(() => (gateway.answers.status = resultOf('1')))).rejects.toThrow('Result 1')
    expect([split.paidAmount(), listPushes()]).toEqual([0, []])
  })

  test('that timed out is not pushed again, and counts when it is paid later', async () => {
    await expect(press()).rejects.toThrow('timed out')
    await expect(press()).rejects.toThrow('timed out')
    expect(split.paidAmount()).toBe(0)
    gateway.answers.status = resultOf('0')
    await checkLeftPushes(till)
    expect([split.paidAmount(), gateway.sent('pay').length, await readSales()]).toEqual([1900, 1, []])
  })
})
