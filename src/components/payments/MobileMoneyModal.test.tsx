import { anItem, aVariation } from '@test/catalog'
import { type KenyanGateway, resultOf, startKenyanGateway } from '@test/kenyan-gateway'
import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'
import { act, screen, waitFor } from '@testing-library/react-native'

import { listPhoneRequests, savePhoneRequest } from '@/services/app/checkout/phone-requests/stored-requests'
import { findHandOver } from '@/services/app/checkout/stored-hand-over'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartCustomer, CartLine } from '@/types/cart'

import { MobileMoneyModal, MobileMoneyScreen } from './MobileMoneyModal'

let gateway: KenyanGateway
let shop: Shop
beforeEach(async () => {
  gateway = await startKenyanGateway()
  shop = await signInToShop({ country_id: 'KE' })
})
afterEach(async () => {
  await act(goOnline)
  await gateway.close()
})

async function initiate(phone: string) {
  await fill('Phone Number', phone)
  await press('Initiate Payment')
}
const handedOver = ({ replace }: { replace: jest.Mock }) =>
  findHandOver(replace.mock.calls[0]?.[0].params.id)?.params

test("the customer's phone is asked, and the sale recorded and handed over once it is paid", async () => {
  const log = jest.spyOn(console, 'log')
  const customer = { first_name: 'Wanjiru', last_name: 'Kamau', phone_number: '0712345678' }
  const customerId = await shop.add('customers', customer)
  const { router, cart } = await renderScreen(<MobileMoneyModal amount={1500} customerId={customerId} />)
  act(() => cart.getState().setSelectedCustomer({ ...customer, id: customerId } as CartCustomer))
  await screen.findByText('Wanjiru Kamau')
  await press('Initiate Payment')

  await screen.findByText(/^Please check your phone \(254712345678\)/)
  expect([await shop.read('payments'), router.replace.mock.calls]).toEqual([[], []])
  gateway.answers.status = resultOf('0')
  await waitFor(async () => expect(await shop.read('payments')).toHaveLength(1), { interval: 500 })
  const [sale] = await shop.read('payments')
  expect(sale).toMatchObject({
    amount: 1500,
    payment_method: 'Airtel Kenya',
    payment_status: 'completed',
    customer_id: customerId,
  })
  await waitFor(() =>
    expect(handedOver(router)).toMatchObject({
      amount: '1500',
      paymentMethod: 'Airtel Kenya',
      reference: sale.reference,
      customerName: 'Wanjiru Kamau',
      customerPhone: '254712345678',
      providerReference: 'TX-1',
    }),
  )
  expect(JSON.stringify(log.mock.calls)).toContain('****5678')
  expect(JSON.stringify(log.mock.calls)).not.toContain('712345678')
})

test('a customer who refuses leaves the sale to be charged again', async () => {
  const { router, cart } = await renderScreen(<></>)
  const variations = [aVariation({ price: 1500, track_stock: false })]
  act(() => void cart.getState().addItem(anItem({ variations })))
  const { items } = cart.getState()
  await renderScreen(<MobileMoneyModal amount={1500} cartItems={items} />)
  gateway.answers.status = resultOf('1032')
  await initiate('0712345678')
  expect(await answerAlert()).toEqual({ title: 'Payment Error', message: 'Result 1032' })
  expect([cart.getState().items, await shop.read('payments'), router.replace.mock.calls]).toEqual([
    items,
    [],
    [],
  ])
  expect(screen.getByRole('button', { name: 'Initiate Payment' })).toBeEnabled()
})

test.each([
  {
    whose: 'and that it is due',
    isOtherAsked: false,
    advice: 'The sale is not recorded: charge it again.\n\n',
  },
  { whose: 'and no more while another phone is asked', isOtherAsked: true, advice: '' },
  { whose: 'a part of it', isOtherAsked: false, isSplit: true, advice: 'This part is still due.\n\n' },
])('a refusal that comes when its sheet is gone tells whose sale it was, $whose', async (row) => {
  const cartItems = [{ id: 'a', name: 'Chapati', quantity: 1, saleId: 'lunch' } as CartLine]
  if (row.isSplit) useSplitPaymentStore.getState().startEqual(3000, 2, { cartItems })
  const { rerender } = await renderScreen(<MobileMoneyModal amount={1500} cartItems={cartItems} />)
  await initiate('0712345678')
  await waitFor(() => expect(gateway.sent('status')).not.toEqual([]))
  rerender(<></>)
  const [request] = listPhoneRequests()
  const sale = { ...request!.sale, phone: '254712345679' }
  if (row.isOtherAsked) savePhoneRequest({ ...request!, key: 'corrected', reference: 'corrected', sale })
  gateway.answers.status = (asked) => (asked.path.includes('corrected') ? {} : resultOf('1032')(asked))
  expect(await answerAlert()).toEqual({
    title: '1 × Chapati: Payment Error',
    message: `Result 1032\n\n${row.advice}It was KES\u00a01,500.00 by Airtel Kenya (****5678) for "1 × Chapati".`,
  })
  useSplitPaymentStore.getState().reset()
})

test('a customer of another network is asked there, and a late refusal of the first network is told', async () => {
  const { rerender, router } = await renderScreen(<MobileMoneyModal amount={1500} provider="airtel" />)
  await initiate('0712345678')
  await waitFor(() => expect(gateway.sent('status')).not.toEqual([]))
  rerender(<MobileMoneyModal amount={1500} provider="mpesa" />)
  await press('Initiate Payment')
  const asked = [8, 10].map((ServiceId) => ({ json: { ServiceId, AccountNumber: '254712345678' } }))
  await waitFor(() => expect(gateway.sent('pay')).toMatchObject(asked))

  gateway.answers.status = (request) => (request.path.includes('AIRTEL') ? resultOf('1032')(request) : {})
  expect((await answerAlert()).message).toMatch(/^Result 1032\n.*Airtel Kenya/s)
  gateway.answers.status = resultOf('0')
  await waitFor(() => expect(handedOver(router)).toMatchObject({ paymentMethod: 'M-Pesa Kenya' }))
})

test('what cannot be paid is refused, records nothing and can be tried again', async () => {
  const { rerender } = await renderScreen(<MobileMoneyModal amount={1500} provider="tigo" />)
  await initiate('0712345678')
  expect((await answerAlert()).message).toMatch(/^Invalid payment provider$/)
  expect(gateway.sent('pay')).toEqual([])

  rerender(<MobileMoneyModal amount={1500} provider="mpesa" contentOnly />)
  gateway.answers.pay = () => ({ status: 400, body: { message: 'No such wallet' } })
  await initiate('0712345678')
  expect((await answerAlert()).message).toMatch(/^No such wallet$/)
  expect(await shop.read('payments')).toEqual([])

  await act(async () => goOffline())
  for (const [phone, title] of [
    [' ', 'Phone Number Required'],
    ['71234', 'Invalid Phone Number'],
    ['712345678', 'No Internet Connection'],
  ] as const) {
    await initiate(phone)
    expect(await answerAlert()).toMatchObject({ title })
  }
})

test('during a split the phone pays the part, once it is confirmed, and is no sale of its own', async () => {
  const { router } = await renderScreen(<MobileMoneyScreen />)
  act(() => useSplitPaymentStore.getState().startEqual(3000, 2, {}))
  await initiate('0712345678')
  await waitFor(() => expect(gateway.sent('status')).not.toEqual([]))
  expect(router.replace).not.toHaveBeenCalled()
  gateway.answers.status = resultOf('0')
  await waitFor(() => expect(handedOver(router)).toMatchObject({ amount: '1500', pending: 'split' }))
  expect(await shop.read('payments')).toEqual([])
  act(() => useSplitPaymentStore.getState().reset())
})

test("a phone that pays late records its sale, and leaves the next customer's cart alone", async () => {
  const { cart } = await renderScreen(<MobileMoneyModal amount={1500} />)
  await initiate('0712345678')
  act(() => cart.setState({ items: [{ id: 'next' } as CartLine] }))
  gateway.answers.status = resultOf('0')
  await waitFor(
    async () => expect(await shop.read('payments')).toMatchObject([{ payment_status: 'completed' }]),
    { interval: 500 },
  )
  expect(cart.getState().items).toMatchObject([{ id: 'next' }])
})
