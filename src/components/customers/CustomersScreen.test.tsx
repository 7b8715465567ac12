import { act, screen, waitFor } from '@testing-library/react-native'
import { FlashList } from '@shopify/flash-list'

import { holdReads } from '@test/late-answers'
import { answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'

import { queryClient } from '@/services/platform/query-client'

import { CustomersScreen } from './CustomersScreen'

afterEach(() => act(goOnline))

const addCustomer = (shop: Shop, first_name: string, more = {}) =>
  shop.add('customers', { first_name, last_name: 'Mushi', location_id: shop.locationId, ...more })

const openTab = () => renderScreen(<CustomersScreen />, { size: TABLET })

test('a customer is created, searched, edited and shown with visits and spend', async () => {
  const shop = await signInToShop()
  await openTab()
  await screen.findByText('No Customers Yet')
  await press('Create Customer')
  await fill('First Name', ' Neema ')
  await fill('Last Name', 'Mushi')
  await fill('Phone Number', '722 915')
  await press('Country code, +255')
  await press('Kenya, +254', 'radio')
  await press('Create customer')
  expect(await answerAlert()).toMatchObject({ message: 'Customer created successfully' })

  const [{ id: customer_id }] = await shop.read('customers')
  const sale = { customer_id, reference: 'R-1', amount: 4500, api_source: 'TERMINAL', payment_method: 'Cash' }
  const again = {
    ...sale,
    reference: 'R-2',
    amount: 900,
    payment_method: 'mobile',
    payment_status: 'Paid Twice',
  }
  await shop.client.from('payments').insert([sale, again]).throwOnError()
  await fill('Search customers', 'nobody')
  await screen.findByText('No Customers Found')
  await fill('Search customers', 'neema m')
  await press('Neema Mushi, +254 722 915')
  await screen.findByText('Cash · 0 items')
  await screen.findByText('Mobile · 0 items · Paid Twice')
  expect(screen.getAllByText(/4,500/)).toHaveLength(2)

  await press('Edit Customer')
  await screen.findByText('No tier')
  await fill('Email Address', 'neema@example.com')
  await press('Update customer')
  await screen.findByText('neema@example.com')
  expect(await shop.read('customers')).toMatchObject([{ phone_number: '+254 722 915', total_visits: 1 }])
})

test('over a slow line, a new customer is listed before the list is read again', async () => {
  await signInToShop()
  await openTab()
  await screen.findByText('No Customers Yet')
  const release = holdReads()
  await press('Create Customer')
  await fill('First Name', 'Neema')
  await fill('Last Name', 'Mushi')
  await fill('Phone Number', '722 915')
  await press('Create customer')
  await answerAlert()
  await screen.findByText('Neema Mushi')
  act(release)
})

test('all customers are counted and found, also beyond the latest and of another location', async () => {
  const shop = await signInToShop()
  const location_id = shop.locationId
  const visitors = Array.from({ length: 25 }, (_, n) => ({
    first_name: `Visitor ${n}`,
    last_visited: '2026-01-02T08:00:00Z',
    location_id,
  }))
  await shop.client.from('customers').insert(visitors).throwOnError()
  const phone_number = '+255 710002409'
  await addCustomer(shop, 'Neema', { phone_number, last_visited: '2026-01-01T08:00:00Z' })
  await addCustomer(shop, 'Omari', { location_id: null })
  await openTab()
  await screen.findByText('26')
  for (const [typed, name] of [
    ['0710002409', 'Neema Mushi'],
    ['omari mushi', 'Omari Mushi'],
  ] as const) {
    await fill('Search customers', typed)
    await screen.findByText(name)
    expect(screen.getByText('Customer')).toBeVisible()
  }
})

test('what the backend found outlasts a reload, until the text changes', async () => {
  const shop = await signInToShop()
  await addCustomer(shop, 'Neema')
  await addCustomer(shop, 'Omari', { location_id: null })
  await openTab()
  await screen.findByText('Neema Mushi')
  await fill('Search customers', 'omari')
  await act(() => screen.UNSAFE_getByType(FlashList).props.onRefresh())
  await screen.findByText('Omari Mushi')
  await act(() => queryClient.refetchQueries({ queryKey: ['customers', 'list', { online: true }] }))
  expect(screen.getByText('Omari Mushi')).toBeVisible()
  await press('Clear search')
  await screen.findByText('Neema Mushi')
})

test('an open customer shows what another register has sold them, as soon as the list knows', async () => {
  const shop = await signInToShop()
  const customer_id = await addCustomer(shop, 'Neema')
  const buy = (reference: string, amount: number) =>
    shop.client
      .from('payments')
      .insert({ customer_id, reference, amount, api_source: 'TERMINAL', payment_method: 'Cash' })
      .throwOnError()
  await buy('R-1', 4500)
  await openTab()
  await press('Neema Mushi')
  await screen.findByText('R-1')
  await buy('R-2', 500)
  await act(() => queryClient.refetchQueries({ queryKey: ['customers', 'list', { online: true }] }))
  await screen.findByText('R-2')
  screen.getByText(/5,000/)
})

test("a late answer is not shown under the next customer's name, nor a failed one as none", async () => {
  const shop = await signInToShop()
  const customer_id = await addCustomer(shop, 'Neema')
  await addCustomer(shop, 'Omari')
  await shop.add('customer_loyalty_wallets', { customer_id, points_balance: 321 })
  await openTab()

  const send = globalThis.fetch
  let letThrough!: () => void
  const late = new Promise<void>((resolve) => (letThrough = resolve))
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    const answer = await send(address, request)
    if (String(address).includes(customer_id)) await late
    return answer
  })
  await press(/Neema Mushi/)
  await press(/Omari Mushi/)
  await screen.findByText('No purchase history yet.')
  letThrough()
  await act(() => shop.read('customers'))
  expect(screen.queryByText('321')).toBeNull()

  await failNext(shop.userId, 'GET', 'customer_loyalty_wallets')
  await press(/Neema Mushi/)
  await screen.findByText("Could not load this customer's points and purchases.")
  await press('Try Again')
  await screen.findByText('321')
})

test('a failed load says so; offline the copies are listed', async () => {
  const shop = await signInToShop()
  await addCustomer(shop, 'Neema')
  await failNext(shop.userId, 'GET', 'customers')
  await openTab()
  expect(await answerAlert()).toMatchObject({ message: 'Failed to load customers. Please try again.' })
  await press('Try Again')
  await screen.findByText('Neema Mushi')
  act(goOffline)
  await press(/You're offline/)
  expect(await answerAlert()).toMatchObject({ title: 'No Internet Connection' })
  await waitFor(() => expect(screen.getByText('Neema Mushi')).toBeVisible())
})

test('who may only read customers gets no form', async () => {
  await addCustomer(await signInToShop(), 'Neema')
  await workAs({ customers: { read: true } })
  await openTab()
  await press(/Neema Mushi/)
  for (const button of ['Create Customer', 'Edit Customer']) {
    await press(button)
    expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  }
  expect(screen.queryByText('Import from contacts')).toBeNull()
})
