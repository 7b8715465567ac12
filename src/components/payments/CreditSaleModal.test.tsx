import { answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'
import { handedOver, ringUp, stockedLines } from '@test/soda-cart'
import { screen, waitFor } from '@testing-library/react-native'

import { CreditSaleModal } from './CreditSaleModal'
import { CustomerSelectionModal } from './CustomerSelectionModal'

const PAYMENT = 'Initial Payment (Optional)'

let shop: Shop
let asha: string
beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  const customer = { first_name: 'Asha', last_name: 'Juma', phone_number: '0712345678' }
  asha = await shop.add('customers', { ...customer, location_id: shop.locationId })
})

test('a part is paid by a picked customer: the sale, its balance, its ticket and the hand-over', async () => {
  const currentTicketId = await shop.add('saved_orders', { status: 'active', location_id: shop.locationId })
  const cartItems = await stockedLines(shop.userId)
  const { router, cart } = await renderScreen(<CreditSaleModal amount={2000} cartItems={cartItems} />)
  ringUp(cart, cartItems, 2000, { currentTicketId })
  await press('Record Credit Sale')
  expect(await answerAlert()).toMatchObject({ title: 'Customer Required' })

  await press('Select Customer')
  await fill('Search customers...', '999')
  await screen.findByText('No customers found matching your search')
  await fill('Search customers...', '2345')
  await press(/^Asha Juma/)
  await fill(PAYMENT, '1,500')
  await fill('Note (Optional)', 'Pays on Friday')
  screen.getByText('Partial Payment')
  await press('Record Partial Payment')

  await waitFor(() =>
    expect(handedOver(router)).toMatchObject({
      amount: '2000',
      paymentType: 'Credit Sale',
      paymentMethod: 'Credit',
      pending: '0',
      customerId: asha,
      creditSale: 'true',
      amountPaid: '1500',
      balanceDue: '500',
    }),
  )
  const provider_metadata = { balance_due: 500, customer_note: 'Pays on Friday', due_date: null }
  expect(await shop.read('payments')).toMatchObject([
    { api_source: 'CREDIT_SALE', payment_status: 'partial', customer_id: asha, provider_metadata },
  ])
  await waitFor(async () => expect(await shop.read('saved_orders')).toMatchObject([{ status: 'completed' }]))
  expect(cart.getState().items).toEqual([])
})

test("a negative or unreadable first payment is refused; the cart's customer serves", async () => {
  const onRecorded = jest.fn()
  await renderScreen(<CreditSaleModal amount={2000} customerId={asha} onRecorded={onRecorded} />)
  for (const typed of ['-500', 'abc']) {
    await fill(PAYMENT, typed)
    await press('Record Credit Sale')
  }
  await fill(PAYMENT, '2500')
  await press('Record Full Payment')
  await waitFor(() => expect(onRecorded).toHaveBeenCalledTimes(1))
  expect(await shop.read('payments')).toMatchObject([
    { payment_status: 'paid', customer_id: asha, provider_metadata: { amount_paid: 2500, balance_due: 0 } },
  ])
})

test('a refused sale keeps what was entered', async () => {
  const cartItems = await stockedLines(shop.userId, 11)
  await renderScreen(<CreditSaleModal amount={2000} cartItems={cartItems} customerId={asha} />)
  await fill(PAYMENT, '5')
  await press('Record Partial Payment')
  expect(await answerAlert()).toEqual({ title: 'Error', message: expect.stringMatching(/stock/i) })
  expect(screen.getByRole('button', { name: 'Record Partial Payment' })).toBeEnabled()
})

test('the picker adds a customer whose entries are sound, once', async () => {
  const onSelect = jest.fn()
  await renderScreen(<CustomerSelectionModal visible onClose={jest.fn()} onSelectCustomer={onSelect} />)
  await press('Add New Customer')
  await fill('First Name', 'Neema')
  await failNext(shop.userId, 'POST', 'customers')
  for (const [field, text, message] of [
    ['Last Name', ' ', 'First and last name are required'],
    ['Last Name', 'Mushi', 'Failed to add customer'],
    ['Email', 'neema@shop', 'Please enter a valid email address'],
    ['Phone Number', '0712 345678', 'Please enter a valid phone number'],
  ] as const) {
    await fill(field, text)
    await press('Save')
    expect(await answerAlert()).toEqual({ title: 'Error', message })
  }
  await fill('Phone Number', '+255712345678')
  await fill('Email', '')
  await press('Save')
  const neema = { last_name: 'Mushi', email: null, phone_number: '+255712345678' }
  await waitFor(() => expect(onSelect).toHaveBeenCalledWith(expect.objectContaining(neema)))
  expect(await shop.read('customers', { first_name: 'Neema' })).toMatchObject([neema])
})
