import { aResult, type KenyanGateway, resultOf, startKenyanGateway } from '@test/kenyan-gateway'
import { openShop, signInNewOwner } from '@test/owner-session'
import { aSoda, readStock, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { until } from '@test/until'

import { randomUUID } from 'node:crypto'

import { createCart } from '@/services/domain/cart/cart-store'
import { isKenyanNumber, toKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { getDebugLogs } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { checkPhoneRequests } from './follow-requests'
import { payByKenyanPhone } from './kenyan-phone'
import { listPhoneRequests, type PhoneSale, updatePhoneRequest } from './stored-requests'

const [alert, handOver] = [jest.fn(), jest.fn()]
const split = useSplitPaymentStore.getState()
let gateway: KenyanGateway
let owner: string
let sale: PhoneSale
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
  const cartItems = [{ id: 'line', saleId: randomUUID(), ...sodas(soda, 2) }] as unknown as CartLine[]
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
/** The titles of the alerts, without the sale that they begin with. */
const told = () => alert.mock.calls.map(([title]) => title.replace(/^.*: /, ''))
const lastReference = () => (gateway.sent('pay').at(-1)!.json as { ReferenceNumber: string }).ReferenceNumber
const restart = () => void (till = { cart: createCart(), alert })

/** "Initiate Payment", to the end of its wait. `meanwhile` is what happens in each pause. */
const press = (meanwhile: () => unknown = () => undefined, paymentMethod = 'M-Pesa Kenya') =>
  payByKenyanPhone(
    { ...sale, paymentType: paymentMethod, paymentMethod },
    paymentMethod === 'M-Pesa Kenya' ? 'mpesa' : 'airtel',
    till,
    { isShown: () => true, handOver },
    async () => void (await meanwhile()),
  )

const answerWith = (code: string) => void (gateway.answers.status = resultOf(code))

async function pressUnanswered() {
  const { pay: accept } = gateway.answers
  gateway.answers.pay = () => 'drop'
  await expect(press()).rejects.toThrow('The payment gateway cannot be reached')
  gateway.answers.pay = accept
}

// The last two: the form begins with the country's code, and the whole number was typed after it.
test.each([
  '0712345678',
  '712345678',
  '254712345678',
  '+254 712 345 678',
  '+254 0712 345 678',
  '+254 +254712345678',
])('%s is a Kenyan number', (typed) => {
  expect([toKenyanNumber(typed), isKenyanNumber(typed)]).toEqual(['254712345678', true])
})

test('it is recorded when the customer has paid, and the cart waits for it', async () => {
  await press(async () => {
    expect([till.cart.getState().items, await readSales()]).toEqual([sale.cartItems, []])
    answerWith('0')
  })
  expect(till.cart.getState().items).toEqual([])
  const reference = lastReference()
  expect(reference).toMatch(/^MPESA-\d{13}-\d{1,4}$/)
  await until(readStatus)
  expect(await readSales()).toMatchObject([
    {
      reference,
      amount: 1900,
      discount_amount: 100,
      mobile_no: sale.phone,
      client_username: owner,
      api_source: 'MOBILE_MONEY_GATEWAY',
      payment_method: 'M-Pesa Kenya',
      payment_status: 'completed',
      provider_reference: 'TX-1',
      provider_metadata: { provider: 'mpesa', response: { transactionId: 'TX-1' } },
      payment_items: [{ quantity: 2, total_price: 2000 }],
    },
  ])
  expect(handOver).toHaveBeenCalledTimes(1)
  const log = JSON.stringify(await getDebugLogs())
  expect([log.includes('****5678'), log.includes(sale.phone)]).toEqual([true, false])
})

test('a refusal leaves the cart as it was, and the next press asks anew', async () => {
  await expect(press(() => answerWith('1032'))).rejects.toThrow('Result 1032')
  expect([till.cart.getState().items, await readSales(), handOver.mock.calls]).toEqual([
    sale.cartItems,
    [],
    [],
  ])
  expect(await readStock(variationId)).toBe(10)
  const first = lastReference()
  gateway.answers.status = (request) => resultOf(request.path.endsWith(first) ? '1032' : '0')(request)
  await press()
  expect(gateway.sent('pay')).toHaveLength(2)
})

test.each([
  { why: 'at the next press', goOn: () => press(), says: [] },
  {
    why: 'by itself after a restart',
    goOn: () => (restart(), checkPhoneRequests(till)),
    says: ['Payment Successful'],
  },
])('a request whose answer was lost and that was paid is recorded $why', async ({ goOn, says }) => {
  await pressUnanswered()
  gateway.answers.status = resultOf('0')
  await goOn()
  await checkPhoneRequests(till)
  await until(readStatus)
  expect(gateway.sent('pay')).toHaveLength(1)
  expect(await readSales()).toMatchObject([{ payment_status: 'completed', payment_items: [{ quantity: 2 }] }])
  expect(told()).toEqual(says)
})

test('after a restart has emptied the cart, a refusal is told as soon as no other phone may still pay', async () => {
  await expect(press()).rejects.toThrow('Timed out')
  const first = lastReference()
  await expect(press(undefined, 'Airtel Kenya')).rejects.toThrow('Timed out')
  for (const request of listPhoneRequests()) updatePhoneRequest(request, { run: 'earlier' })
  restart()
  gateway.answers.status = ({ path }) => (path.endsWith(first) ? { body: aResult(first, '1') } : {})
  await checkPhoneRequests(till)
  expect(told()).toEqual([])
  answerWith('1032')
  await checkPhoneRequests(till)
  await checkPhoneRequests(till)
  const message = expect.stringMatching(/1,900.*Airtel Kenya.*5678.*Result 1032/s)
  expect(alert.mock.calls).toEqual([['2 × Soda: Payment Not Completed', message, expect.anything()]])
})

test('no phone is asked while the gateway cannot tell about the last request', async () => {
  await pressUnanswered()
  gateway.answers.status = () => ({ status: 503 })
  await expect(press()).rejects.toThrow('Status check failed')
  expect(gateway.sent('pay')).toHaveLength(1)
})

test('of two requests the one that is paid first is the sale, and the other is money to give back', async () => {
  await pressUnanswered()
  const first = lastReference()
  gateway.answers.status = () => ({ status: 404, body: 'Not found' })
  await press(() => {
    gateway.answers.status = () => ({ body: aResult(first, '0') })
    return checkPhoneRequests(till)
  })
  await until(readStatus)
  gateway.answers.status = resultOf('0')
  await checkPhoneRequests(till)
  await until(async () => (await readSales()).length > 1)
  expect(await readSales()).toMatchObject([
    { reference: first, payment_status: 'completed' },
    { reference: lastReference(), payment_status: 'Paid Twice', payment_items: [] },
  ])
})

test.each([
  { where: 'at the counter', isBack: true, left: [{ quantity: 1 }] },
  { where: 'aside, for the next customer', isBack: false, left: [] },
])(
  'what was rung up since is still owed when an earlier request pays for a split that is $where',
  async ({ isBack, left }) => {
    await pressUnanswered()
    const [line] = sale.cartItems as [CartLine]
    split.startEqual(2900, 2, { cartItems: [{ ...line, quantity: 3 }], customerId: 'asha' })
    const { checkoutSessionId } = useSplitPaymentStore.getState()
    till.cart.getState().clearCart()
    if (isBack) split.takeUp(checkoutSessionId)
    gateway.answers.status = resultOf('0')
    await checkPhoneRequests(till)
    expect(till.cart.getState()).toMatchObject({
      items: left,
      selectedCustomer: isBack ? { id: 'asha' } : null,
    })
    expect(alert.mock.calls.at(-1)![1]).toMatch(/Added since then, and still to be paid: 1 × /)
  },
)

test('the customer is not asked to pay what is not in stock', async () => {
  sale.cartItems[0]!.quantity = 11
  await expect(press()).rejects.toThrow(/stock/i)
  expect(gateway.sent('pay')).toEqual([])
})

test('a gateway that is still working on the same request has not refused it', async () => {
  const { pay: accept } = gateway.answers
  gateway.answers.pay = () => ({ status: 409, body: { message: 'Duplicate request' } })
  await expect(press()).rejects.toThrow('Duplicate request')
  gateway.answers.pay = accept
  answerWith('0')
  await checkPhoneRequests(till)
  expect(await until(readStatus)).toBe('completed')
  expect(gateway.sent('pay')).toHaveLength(1)
})

test('what is paid with another amount is left to a person after a day', async () => {
  await expect(press()).rejects.toThrow('Timed out')
  const [request] = listPhoneRequests()
  gateway.answers.status = ({ path }) => ({ body: aResult(path.split('/').at(-1)!, '0', { Amount: 190 }) })
  await checkPhoneRequests(till)
  expect(await readSales()).toEqual([])
  updatePhoneRequest(request!, { sentAt: Date.now() - 25 * 60 * 60_000 })
  await checkPhoneRequests(till)
  expect(await until(readStatus)).toBe('Unconfirmed')
  expect(listPhoneRequests()).toEqual([])
})

describe('a part of a split', () => {
  beforeEach(() => split.startEqual(3800, 2, { cartItems: sale.cartItems }))

  test('is not paid by a refusal', async () => {
    await expect(press(() => (gateway.answers.status = resultOf('1')))).rejects.toThrow('Result 1')
    expect(split.paidAmount()).toBe(0)
  })

  test('that timed out is not asked for again, and counts when it is paid later', async () => {
    await expect(press()).rejects.toThrow('Timed out')
    await expect(press()).rejects.toThrow('Timed out')
    expect(split.paidAmount()).toBe(0)
    gateway.answers.status = resultOf('0')
    await checkPhoneRequests(till)
    expect([split.paidAmount(), gateway.sent('pay').length, await readSales()]).toEqual([1900, 1, []])
  })
})
