import { type StandIn, startStandIn } from '@test/http-stand-in'
import { listMails } from '@test/mailbox'
import { alerts, answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'
import { aSoda, readStock, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { setClockAhead } from '@test/wrong-clock'
import { act, screen, waitFor } from '@testing-library/react-native'

import { settings } from '@/constants/settings'
import { generateHash } from '@/services/domain/payments/payment-record'
import { flushInventoryMovementsBestEffort } from '@/services/domain/payments/stock'
import type { CartLine } from '@/types/cart'

import { MobilePaymentScreen } from './MobilePaymentScreen'

const accepted = { body: { order_id: 'O-1', response_code: '200', response_desc: 'Queued', source: 'MPESA' } }

let gateway: StandIn
let shop: Shop
beforeEach(async () => {
  gateway = await startStandIn(() => accepted)
  settings.tanzanianGatewayUrl = `${gateway.url}/test/`
  shop = await signInToShop()
})
afterEach(() => gateway.close())

async function openWithSodas(total: number, ticket = {}) {
  const soda = aSoda(shop.userId)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  const shown = await renderScreen(<></>, { params: { amount: '999999' } })
  act(() =>
    shown.cart.setState({
      ...ticket,
      total,
      items: [{ id: 'line', ...sodas(soda, 2) } as unknown as CartLine],
    }),
  )
  shown.rerender(<MobilePaymentScreen />)
  return { ...shown, soda }
}

async function payNow(number: string) {
  await fill('Mobile Number', number)
  await press('Pay Now')
  return answerAlert()
}

test('each further "Pay Now" repeats only what has failed: one sale, one accepted request', async () => {
  const waiter = await hire('staff')
  await workAs('cashier', 'Ben')
  const currentTicketId = await shop.add('saved_orders', { status: 'active', location_id: shop.locationId })
  const { cart, router, soda } = await openWithSodas(2000, {
    currentTicketId,
    currentTicketCreatedBy: waiter.id,
  })
  gateway.answerWith(() => ({ status: 503 }))
  expect(await payNow('0654210336')).toEqual({
    title: 'Payment Error',
    message: 'Payment request failed with status 503',
  })
  gateway.answerWith(() => accepted)
  await failNext(shop.userId, 'PATCH', 'payments')
  expect(await payNow('0754210336')).toMatchObject({ title: 'Payment Error' })
  const told = await payNow('0754210336')

  const sales = await shop.read('payments')
  const { reference, callback, hash } = sales[0]
  expect(told).toEqual({
    title: 'Payment Request Sent',
    message: `Your payment is being processed.\n\nReference: ${reference}`,
  })
  expect(sales).toMatchObject([
    {
      amount: 2000,
      api_source: 'QUENDARIX',
      payment_status: 'Pending',
      mobile_no: '0754210336',
      provider_id: 1,
      response_order_id: 'O-1',
      response_code: 200,
      response_desc: 'Queued',
      response_source: 'MPESA',
    },
  ])
  expect(sales[0].team_member_id).toBe(waiter.id)
  await waitFor(async () => expect(await shop.read('saved_orders')).toMatchObject([{ status: 'completed' }]))
  expect(gateway.requests).toHaveLength(2)
  expect(gateway.requests[1]!.json).toEqual({
    api_source: 'QUENDARIX',
    api_to: 'Mpesa',
    amount: 2000,
    product: 'POS_SALE',
    mobileNo: '0754210336',
    reference,
    callback,
    hash,
    user: 'register',
    callbackstatus: 'Success',
  })
  await flushInventoryMovementsBestEffort()
  expect(await readStock(soda.variation.id)).toBe(8)
  expect(cart.getState().items).toEqual([])
  await press('New Sale')
  expect(router.dismissTo).toHaveBeenCalledWith('/(auth)/(tabs)')
})

test.each([
  { answer: accepted, title: /^2 × Soda.*: Payment Request Sent$/ },
  { answer: { status: 503 }, title: /^2 × Soda.*: Payment Error$/ },
])('whoever has left before the gateway answers is told whose payment it is: $title', async (row) => {
  const { rerender } = await openWithSodas(2000)
  let answer = () => {}
  gateway.answerWith(() => new Promise((resolve) => (answer = () => resolve(row.answer))))
  await fill('Mobile Number', '0754210336')
  await press('Pay Now')
  await waitFor(() => expect(gateway.requests).toHaveLength(1))
  rerender(<></>)
  answer()
  expect((await answerAlert()).title).toMatch(row.title)
})

test('a tablet whose clock is a day behind gives the gateway the digest of its own day', async () => {
  const hash = generateHash('register', new Date())
  setClockAhead(-86_400_000)
  await openWithSodas(2000)
  expect(await payNow('0754210336')).toMatchObject({ title: 'Payment Request Sent' })
  expect(gateway.requests).toMatchObject([{ json: { hash } }])
})

test('the receipt is really mailed, to the customer who was added; a failure says so', async () => {
  const email = `${shop.userId}@example.com`
  const customerId = await shop.add('customers', { first_name: 'Asha', email, location_id: shop.locationId })
  const { router } = await openWithSodas(2000)
  await payNow('0754210336')
  await press('Email')
  await fill('Email address', '  ')
  await press('Send')
  expect(alerts()).toEqual([])
  await fill('Email address', 'no address')
  await press('Send')
  expect(await answerAlert()).toEqual({ title: 'Error', message: 'Failed to send email' })
  expect(router.replace).not.toHaveBeenCalled()
  await fill('Email address', '')
  await press('Cancel')

  await press('Add Customer')
  await press(/^Asha/)
  await waitFor(async () => expect(await shop.read('payments')).toMatchObject([{ customer_id: customerId }]))
  await press('Email')
  await press('Send')
  expect(await answerAlert()).toEqual({ title: 'Success', message: 'Receipt sent to your email' })
  expect(await listMails(email)).toHaveLength(1)
  expect(router.dismissTo).toHaveBeenCalledWith('/(auth)/(tabs)')
})

test.each([
  { total: 999.99, number: '0754210336', provider: 'Mpesa', title: 'Invalid amount' },
  { total: 1000, number: '255754210336', provider: 'Unknown', title: 'Unknown provider' },
  { total: 1000, number: '0734210336', provider: 'TTCL', title: 'Payment Error', hasNoGateway: true },
])('nothing is recorded or sent: $title', async ({ total, number, provider, title, hasNoGateway }) => {
  if (hasNoGateway) settings.tanzanianGatewayUrl = ''
  await openWithSodas(total)
  expect(await payNow(number)).toMatchObject({ title })
  screen.getByText(`Provider: ${provider}`)
  expect([await shop.read('payments'), gateway.requests]).toEqual([[], []])
})
