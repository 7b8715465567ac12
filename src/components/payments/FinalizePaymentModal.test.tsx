import { anItem, aVariation } from '@test/catalog'
import { alerts, answerAlert, toasts } from '@test/notices'
import { holdAnswers } from '@test/late-answers'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'
import { type Snippe, startSnippe } from '@test/snippe-gateway'
import { operator } from '@test/backend'
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { findHandOver } from '@/services/app/checkout/stored-hand-over'

import { CashModal } from './CashModal'
import { FinalizePaymentModal } from './FinalizePaymentModal'
import { PaymentMethodsModal } from './PaymentMethodsModal'
import { PaymentSuccessScreen } from './PaymentSuccessScreen'

let shop: Shop
let gateway: Snippe
beforeEach(async () => {
  for (const level of ['log', 'warn'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  gateway = await startSnippe()
})
afterEach(async () => {
  await act(goOnline)
  await gateway.close()
})

const setUpSnippe = () =>
  operator()
    .from('payment_provider_settings')
    .insert({ ...gateway.settings, user_id: shop.userId })
    .throwOnError()
const handOverIdOf = ({ replace }: { replace: jest.Mock }) => replace.mock.calls[0]?.[0].params.id

test("a till payment needs its network, and is recorded with it and the cashier's note", async () => {
  const sheet = <FinalizePaymentModal amount={1500} paymentType="Lipa Namba / Till Number" />
  const { router, rerender } = await renderScreen(sheet)
  await press('Record Payment')
  expect(await answerAlert()).toMatchObject({ title: 'Network Required' })
  await press(/^Network Provider/)
  await fill('Search', 'halotel')
  await screen.findByText('No networks found')
  await fill('Search', 'PESA')
  expect(await screen.findAllByRole('radio')).toHaveLength(2)
  await press(/^Voda Lipa/, 'radio')
  await fill('Note (Optional)', 'Code QX12')
  await press('Record Payment')

  rerender(<PaymentSuccessScreen handOverId={handOverIdOf(router)} />)
  const sale = { api_source: 'LIPA_NAMBA', payment_method: 'Voda Lipa', response_desc: 'Code QX12' }
  await waitFor(async () => expect(await shop.read('payments')).toMatchObject([sale]))
})

test('outside Tanzania "M-Pesa" is only tracked', async () => {
  await signInToShop({ country_id: 'UG' })
  const { router } = await renderScreen(<FinalizePaymentModal amount={1500} paymentType="M-Pesa" />)
  await press('Record Payment')
  expect(findHandOver(handOverIdOf(router))?.params).toMatchObject({ paymentMethod: 'M-Pesa', pending: '1' })
})

test('what speaks against asking the phone is said, and it can be tried again', async () => {
  await renderScreen(<FinalizePaymentModal amount={1500} paymentType="Halotel" />)
  const refusalOf = async (phone: string) => {
    await fill('Mobile Number', phone)
    await press('Record Payment')
    return answerAlert()
  }
  expect((await refusalOf('0712345678')).message).toMatch(/^Missing Snippe API key and Webhook URL for/)
  await setUpSnippe()
  expect((await refusalOf(' + ')).title).toBe('Phone required')
  expect((await refusalOf('712345678')).title).toBe('Invalid phone number')
  gateway.answerWith(() => ({ status: 400, body: { message: 'No such wallet' } }))
  expect(await refusalOf('+255 712 345 678')).toEqual({
    title: 'Payment Error',
    message: expect.stringMatching(/^Snippe error .*: No such wallet/),
  })
  await act(async () => goOffline())
  expect((await refusalOf('0712345678')).title).toBe('No Internet Connection')
  expect(gateway.requests).toHaveLength(1)
})

test("a double tap asks the customer's phone once, and its sale is handed over", async () => {
  await setUpSnippe()
  const customer = { first_name: 'Asha', last_name: 'Juma Said', phone_number: '0712345678' }
  const customerId = await shop.add('customers', customer)
  const { router } = await renderScreen(
    <FinalizePaymentModal customerId={customerId} amount={1500} paymentType="Halotel" />,
  )
  await screen.findByDisplayValue('0712345678')
  gateway.answerWith(
    (request) => (request.method === 'GET' && gateway.end('completed')) || gateway.answer(request),
  )
  expect(screen.getByText(/^The customer's phone is asked for .*1,500/)).toBeVisible()
  expect(screen.queryByText(/tracking purposes/)).toBeNull()
  const button = screen.getByRole('button', { name: 'Record Payment' })
  act(() => [button, button].forEach((tapped) => fireEvent.press(tapped)))
  await waitFor(() => expect(router.replace).toHaveBeenCalled())

  expect(screen.getByRole('button', { name: 'Waiting for confirmation...' })).toBeDisabled()
  expect(gateway.asked).toMatchObject([
    { body: { phone_number: '255712345678', customer: { firstname: 'Asha', lastname: 'Juma Said' } } },
  ])
  await waitFor(async () => expect(await shop.read('payments')).toHaveLength(1))
  const [sale] = await shop.read('payments')
  expect(sale).toMatchObject({ api_source: 'LIPA_NAMBA', payment_method: 'Halotel', customer_id: customerId })
  expect(findHandOver(handOverIdOf(router))?.params).toMatchObject({
    reference: sale.reference,
    customerName: 'Asha Juma Said',
    customerPhone: '255712345678',
  })
})

test('what speaks against asking the phone is not told over the next sale', async () => {
  await setUpSnippe()
  const gatewaySettings = holdAnswers('payment_provider_settings')
  const { rerender } = await renderScreen(<FinalizePaymentModal amount={1500} paymentType="Halotel" />)
  await fill('Mobile Number', '0712')
  await press('Record Payment')
  await gatewaySettings.whenAsked()
  rerender(<></>)
  await act(async () => gatewaySettings.release())
  await waitFor(() => expect(toasts()).toEqual(['Sale: the phone was not asked.']))
  rerender(<FinalizePaymentModal amount={900} paymentType="Halotel" />)
  await press('Record Payment')
  expect(await answerAlert()).toMatchObject({ title: 'Phone required' })
})

test('a question that has vanished from the phone is asked again, and only its answer counts', async () => {
  await setUpSnippe()
  const { router } = await renderScreen(<FinalizePaymentModal amount={1500} paymentType="M-Pesa" />)
  await fill('Mobile Number', '0712345678')
  await press('Record Payment')
  await screen.findByText(/^The phone was asked at \d\d:\d\d\.$/)
  await press('Ask again')
  await waitFor(() => expect(gateway.asked).toHaveLength(2))
  gateway.asked[0]!.status = 'expired'
  await waitFor(() => {
    const [first] = gateway.asked
    expect(gateway.requests.filter(({ path }) => path.endsWith(first!.reference)).length).toBeGreaterThan(2)
  })
  gateway.end('completed')
  await waitFor(() => expect(router.replace).toHaveBeenCalled())
  expect(alerts()).toEqual([])
  expect(findHandOver(handOverIdOf(router))?.params).toMatchObject({ amount: '1500' })
})

describe('when the cashier goes back to the list', () => {
  const onClose = jest.fn()

  /** The phone may still pay: whoever takes cash now is warned. */
  async function leaveAskedPhone() {
    await setUpSnippe()
    const shown = await renderScreen(<></>)
    const { cart, rerender } = shown
    const variations = [aVariation({ price: 1500, track_stock: false })]
    act(() => void cart.getState().addItem(anItem({ variations })))
    rerender(<PaymentMethodsModal amount={1500} cartItems={cart.getState().items} onClose={onClose} />)
    await press(/^Mobile Money/)
    await press(/^M-Pesa/)
    await fill('Mobile Number', '0712345678')
    await press('Record Payment')
    await waitFor(() => expect(gateway.asked).toHaveLength(1))
    await press('Go back')
    await press('Go back')
    await screen.findByText(/^A phone may still pay .*1,500.00 by M-Pesa \(\*{4}5678\)\.$/)
    return shown
  }

  test('and the phone pays, it says so, and the sale cannot be charged again', async () => {
    const { router, cart } = await leaveAskedPhone()
    await screen.findByText('1 × Chapati')
    gateway.end('completed')

    expect(await answerAlert()).toMatchObject({ title: '1 × Chapati: Payment Successful' })
    expect(onClose).toHaveBeenCalled()
    expect(cart.getState().items).toEqual([])
    expect(router.replace).not.toHaveBeenCalled()
  })

  test('and the customer refuses, nobody waits for the phone any longer', async () => {
    await leaveAskedPhone()
    gateway.end('failed')
    await waitFor(() => expect(screen.queryByText(/^A phone may still pay/)).toBeNull())
  })
})

test('the cash sheet tenders once, and not when nothing is due', async () => {
  const { router, rerender } = await renderScreen(<CashModal amount={0} />)
  await press('Tender Cash')
  expect(router.replace).not.toHaveBeenCalled()
  rerender(<CashModal amount={1500} />)
  const button = screen.getByRole('button', { name: 'Tender Cash' })
  await act(async () => [button, button].forEach((tapped) => fireEvent.press(tapped)))
  expect(router.replace).toHaveBeenCalledTimes(1)
  expect(findHandOver(handOverIdOf(router))?.params).toMatchObject({ amount: '1500', paymentMethod: 'Cash' })
})
