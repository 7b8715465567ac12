import { aResult, type KenyanGateway, resultOf, startKenyanGateway } from '@test/kenyan-gateway'
import { failNext, openShop, signInNewOwner } from '@test/owner-session'
import { aSoda, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { until } from '@test/until'

import {
  manuallyProcessCallback,
  processWebhookCallback,
} from '@/services/domain/payments/kenya/payment-status'
import { isKenyanNumber, toKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { getDebugLogs } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import type { CartLine } from '@/types/cart'

import {
  followKenyanSale,
  type KenyanSale,
  recordKenyanSale,
  requestKenyanPayment,
  waitForKenyanPart,
} from './kenyan-payment'

let gateway: KenyanGateway
let owner: string
let sale: KenyanSale

beforeEach(async () => {
  gateway = await startKenyanGateway()
  owner = await signInNewOwner()
  openShop()
  useCheckoutSettingsStore.setState({ allowOutOfStockSales: false })
  const soda = aSoda(owner)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  const cartItems = [sodas(soda, 2)] as unknown as CartLine[]
  sale = { provider: 'mpesa', phone: '254712345678', amount: 1900, discount: 100, cartItems }
})
afterEach(() => gateway.close())

const readSales = async () =>
  (await supabase.from('payments').select('*, payment_items(*)').throwOnError()).data
const readStatus = async () => (await readSales())[0]?.payment_status

async function pay() {
  const push = await requestKenyanPayment(sale)
  await recordKenyanSale(sale, push)
  await until(readStatus)
  return push
}

test.each(['0712345678', '712345678', '254712345678', '+254 712 345 678'])(
  '%s is a Kenyan number',
  (typed) => {
    expect([toKenyanNumber(typed), isKenyanNumber(typed)]).toEqual(['254712345678', true])
  },
)

test('an accepted push is one pending sale, also when it is asked for again, until the cart is cleared', async () => {
  const { reference } = await pay()
  await pay()
  expect(gateway.sent('pay')).toHaveLength(1)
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
  appEvents.emit('CART_CLEARED')
  await pay()
  expect(gateway.sent('pay')).toHaveLength(2)
})

test('a push whose answer was lost and that was paid is recorded, not sent again', async () => {
  gateway.answers.pay = () => 'drop'
  await expect(pay()).rejects.toThrow('No connection')
  gateway.answers.status = resultOf('0')
  await pay()
  expect(gateway.sent('pay')).toHaveLength(1)
  expect(await readSales()).toHaveLength(1)
})

test('the customer is not asked to pay what is not in stock', async () => {
  sale.cartItems[0]!.quantity = 11
  await expect(pay()).rejects.toThrow(/stock/i)
  expect(gateway.sent('pay')).toEqual([])
})

test.each([
  { why: 'paid', body: (own: string) => aResult(own, '0'), status: 'completed', told: null },
  { why: 'paid, by its order id', body: () => aResult('TX-1', 0), status: 'completed', told: null },
  { why: 'refused', body: (own: string) => aResult(own, '1032'), status: 'failed', told: 'Result 1032' },
  { why: 'an empty answer', body: () => ({}), status: 'pending', told: 'timed out' },
  {
    why: 'no result yet',
    body: (own: string) => ({ ExternalReference: own }),
    status: 'pending',
    told: 'timed out',
  },
  { why: 'a result for nobody', body: () => ({ ResultCode: '0' }), status: 'pending', told: 'timed out' },
  { why: 'another payment', body: () => aResult('TX-2', '0'), status: 'pending', told: 'timed out' },
  {
    why: 'another amount',
    body: (own: string) => aResult(own, '0', { Amount: 19 }),
    status: 'pending',
    told: 'timed out',
  },
])('a poll and a callback: $why', async ({ body, status, told }) => {
  const push = await pay()
  gateway.answers.status = () => ({ body: body(push.reference) })
  expect(await followKenyanSale(push, 20)).toEqual(told && expect.stringContaining(told))
  expect(await readStatus()).toBe(status)

  await supabase.from('payments').update({ payment_status: 'pending' }).eq('reference', push.reference)
  expect(await processWebhookCallback(body(push.reference))).toBe(status !== 'pending')
  expect(await readStatus()).toBe(status)
})

test('a sale that the backend refused at first, and that was paid late, is settled by the next sync run', async () => {
  const push = await requestKenyanPayment(sale)
  await failNext(owner, 'POST', 'rpc/sync_offline_payment')
  expect((await recordKenyanSale(sale, push)).isLocal).toBe(true)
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

test('a part of a split is not paid by silence or a refusal', async () => {
  const push = await requestKenyanPayment(sale)
  await expect(waitForKenyanPart(push, 5)).rejects.toThrow('timed out')
  gateway.answers.status = resultOf('1')
  await expect(waitForKenyanPart(push, 5)).rejects.toThrow('Result 1')
})
