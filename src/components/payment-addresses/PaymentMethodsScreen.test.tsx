import { alerts, answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderRoutes, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'
import { handedOver, ringUp, stockedLines } from '@test/soda-cart'
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'
import { router as realRouter, Stack, useLocalSearchParams } from 'expo-router'
import type { ReactElement } from 'react'
import { Text } from 'react-native'

import { saleIdOf } from '@/services/domain/cart/cart-line'
import { savePaymentContext, type RoutePayment } from '@/services/domain/cart/saved-payment-context'
import { appEvents } from '@/services/platform/events'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'

import { CashPay } from './CashPay'
import { FinalizePaymentScreen } from './FinalizePaymentScreen'
import { MorePaymentMethodsScreen } from './MorePaymentMethodsScreen'
import { PaymentMethodsScreen } from './PaymentMethodsScreen'
import { PaymentProviderSelectionScreen } from './PaymentProviderSelectionScreen'
import { PaymentSuccessScreen } from '@/components/payments/PaymentSuccessScreen'
import { TapPay } from './TapPay'

let shop: Shop
beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  usePaymentPreferencesStore.getState().resetToDefaults()
})
afterEach(() => act(goOnline))

function Success() {
  return <PaymentSuccessScreen handOverId={useLocalSearchParams<{ id: string }>().id} />
}

/** With the real router: sodas for 3,500 in the cart, and an address that claims something else. */
async function charge() {
  const shown = await renderRoutes({
    '(auth)/_layout': () => <Stack screenOptions={{ headerShown: false }} />,
    '(auth)/(tabs)/index': () => <Text>Sale screen</Text>,
    '(auth)/(modals)/payment-methods': PaymentMethodsScreen,
    '(auth)/(modals)/cash': CashPay,
    '(auth)/(modals)/tap': TapPay,
    '(auth)/(modals)/more-payment-methods': MorePaymentMethodsScreen,
    '(auth)/(modals)/payment-provider-selection': PaymentProviderSelectionScreen,
    '(auth)/(modals)/finalize-payment': FinalizePaymentScreen,
    '(auth)/(modals)/payment-success': Success,
  })
  ringUp(shown.cart, await stockedLines(shop.userId), 3500)
  act(() => realRouter.push('/payment-methods?amount=1&cartItems=[]'))
  return shown
}

const open = (element: ReactElement, payment: RoutePayment) =>
  renderScreen(element, { params: { id: savePaymentContext(payment) } })

const switchOff = (...ids: string[]) =>
  usePaymentPreferencesStore.setState(({ preferences }) => ({
    preferences: Object.fromEntries(
      Object.entries(preferences).map(([id, entry]) => [id, { ...entry, enabled: !ids.includes(id) }]),
    ) as typeof preferences,
  }))

test('a chip is the cash tendered: the sale keeps its amount, and the rest is change', async () => {
  const { cart } = await charge()
  await press(/5,000/)
  expect(await shop.read('payments')).toEqual([])
  await press('Tender')
  await screen.findByText('Payment Successful')
  screen.getByText(/^Change: .*1,500/)
  expect(await shop.read('payments')).toMatchObject([
    { amount: 3500, response_desc: 'Amount tendered: 5000, Change: 1500' },
  ])
  expect(cart.getState().items).toEqual([])
  await press('New Sale')
  await screen.findByText('Sale screen')
  expect(screen.getAllByText('Sale screen', { includeHiddenElements: true }).length).toBe(1)
})

test.each([
  { rows: ['Record Card Payments', 'NMB, National Microfinance Bank'], type: 'NMB' },
  { rows: ['Delivery Service', /^Piki/], type: 'Piki', api_source: 'DELIVERY_SERVICE' },
  { rows: [/^Other Gift Card/], type: 'Other Gift Card or Certificate', api_source: 'GIFT_CERTIFICATE' },
])('"More" leads to one sale paid by $type', async ({ rows, type, ...source }) => {
  await charge()
  for (const row of ['More', ...rows, 'Record Payment']) await press(row)
  await screen.findByText(`via ${type}`)
  expect(await shop.read('payments')).toMatchObject([
    { ...source, amount: 3500, response_desc: `${type} payment recorded` },
  ])
  expect(await shop.read('payment_items')).toMatchObject([{ quantity: 2 }])
})

test('what is switched off is not offered', async () => {
  switchOff('cash', 'vodaLipa', 'airtelLipa', 'tigoLipa', 'halotel', 'piki', 'dukaDirect', 'chatSoko')
  await charge()
  await screen.findByText('Tap To Pay')
  expect(screen.queryAllByRole('button', { name: /^(Cash|Tap To Pay)/ }).length).toBe(0)
  await press('More')
  await screen.findByText('Cheque')
  expect(screen.queryAllByText('Delivery Service').length).toBe(0)
  await press('Lipa Namba / Till Number')
  await screen.findByText('Select your preferred lipa namba provider:')
  expect(screen.getAllByText(/Tanzania$|Mobile Money$|^Selcom Lipa/)).toHaveLength(1)
  await act(async () => goOffline())
  screen.getByText('You are offline. This will be recorded and synced when online.')
})

test.each([
  { amount: 10_000_000, warnings: 0 },
  { amount: 10_000_000.01, warnings: 1 },
])('the most per card: $amount', async ({ amount, warnings }) => {
  await open(<PaymentMethodsScreen />, { amount })
  await screen.findByText('More')
  expect(screen.queryAllByText(/10,000,000.* maximum per card/).length).toBe(warnings)
})

test('a route charges nothing that the "Charge" button would not, and nothing that is paid', async () => {
  const { cart, pathname } = await charge()
  const id = savePaymentContext({ amount: 3500 })
  act(() => cart.getState().clearCart())
  act(() => realRouter.push(`/cash?id=${id}`))
  await waitFor(() => expect(pathname()).toBe('/'))

  act(() => realRouter.push('/cash'))
  await screen.findByText('Tender')
  act(() => appEvents.emit('PAID_IN_BACKGROUND', 'another customer'))
  expect(pathname()).toBe('/cash')
  act(() => appEvents.emit('PAID_IN_BACKGROUND', saleIdOf(cart.getState().items)))
  await waitFor(() => expect(pathname()).toBe('/'))

  await act(() => workAs({ pos: { read: true } }))
  act(() => realRouter.push('/cash'))
  await screen.findByText('Permission required')
  act(() => realRouter.push(`/tap?id=${savePaymentContext({ amount: 3500 })}`))
  await waitFor(() => expect(pathname()).toBe('/tap'))
  await screen.findByText('Permission required')
})

test('a sale that is paid on one route is not offered again by the route beneath', async () => {
  const { pathname } = await charge()
  await screen.findByText('Custom')
  act(() => realRouter.push('/tap'))
  await press('Tap card')
  expect(await answerAlert()).toMatchObject({ title: 'Card Payment Successful' })
  await waitFor(() => expect(pathname()).toBe('/'))
})

test('an address from before the cart was changed charges nothing', async () => {
  const { cart, pathname } = await charge()
  const { items } = cart.getState()
  const id = savePaymentContext({ amount: 3500, cartItems: items })
  act(() => realRouter.push(`/cash?id=${id}`))
  await screen.findByText('Tender')
  act(() => realRouter.dismissTo('/'))
  ringUp(cart, [{ ...items[0]!, quantity: 4 }], 7000)
  act(() => realRouter.push(`/cash?id=${id}`))
  await waitFor(() => expect(pathname()).toBe('/'))
  expect(cart.getState().total).toBe(7000)
})

test.each([
  { Route: TapPay, button: 'Tap card' },
  { Route: FinalizePaymentScreen, button: 'Record Payment' },
])('with an empty cart, "$button" records no sale', async ({ Route, button }) => {
  await renderScreen(<Route />)
  await press(button)
  expect(await answerAlert()).toMatchObject({ message: 'Cart is empty. Cannot process payment.' })
  expect(await shop.read('payments')).toEqual([])
})

test('a till payment needs its network; a failure keeps the form, and offline the sale is saved on the device', async () => {
  const cartItems = await stockedLines(shop.userId, 11)
  const payment = { amount: 2000, paymentType: 'Lipa Namba / Till Number' }
  await open(<FinalizePaymentScreen />, { ...payment, cartItems })
  await press('Record Payment')
  expect(await answerAlert()).toMatchObject({ title: 'Network Required' })
  await press(/^Select Network/)
  await press(/^Airtel Lipa/, 'radio')
  await fill('Optional Note', 'Till 4')
  await press('Record Payment')
  expect(await answerAlert()).toMatchObject({ message: 'Failed to record payment. Please try again.' })
  screen.getByDisplayValue('Till 4')
  screen.getByText('Airtel Lipa')

  const { router } = await open(<FinalizePaymentScreen />, { ...payment, selectedNetwork: 'Tigo Lipa' })
  await act(async () => goOffline())
  await press('Record Payment')
  await waitFor(() => expect(handedOver(router)).toMatchObject({ paymentMethod: 'Tigo Lipa' }))
  expect(handedOver(router)).toMatchObject({ paymentId: expect.stringMatching(/^\d+$/) })
})

test('two taps are one card payment; one whose screen is left at once is none', async () => {
  const { rerender } = await open(<TapPay />, { amount: 700 })
  await press('Tap card')
  screen.getByText('Processing payment...')
  rerender(<></>)

  const { router } = await open(<TapPay />, { amount: 900 })
  const picture = await screen.findByRole('button', { name: 'Tap card' })
  act(() => [picture, picture].forEach((tapped) => fireEvent.press(tapped)))
  const told = await answerAlert()
  const sales = await shop.read('payments')
  expect(sales).toMatchObject([{ amount: 900, api_source: 'CARD_PAYMENT', provider_id: 8 }])
  expect(told.message).toBe(`Transaction completed with reference: ${sales[0].reference}`)
  expect(router.back).toHaveBeenCalledTimes(1)
})

test('"OK" leaves no screen that the cashier has gone on to since the card was read', async () => {
  const { rerender, router } = await open(<TapPay />, { amount: 900 })
  await press('Tap card')
  await waitFor(() => expect(alerts()).toHaveLength(1))
  rerender(<></>)
  await answerAlert()
  expect(router.back).not.toHaveBeenCalled()
})
