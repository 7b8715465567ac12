import { FlashList } from '@shopify/flash-list'
import { act, screen, waitFor } from '@testing-library/react-native'

import { anItem, aVariation } from '@test/catalog'
import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { refuseCalls } from '@test/refused-reads'
import { press, renderScreen } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'

import { ticketService } from '@/services/domain/ticket-service'

import { SavedOrdersScreen } from './SavedOrdersScreen'

let shop: Shop

beforeEach(async () => {
  jest.spyOn(console, 'error').mockImplementation()
  shop = await signInToShop()
})

afterEach(() => act(goOnline))

async function addOrder(over: object) {
  const id = await shop.add('saved_orders', { location_id: shop.locationId, total_amount: 300, ...over })
  await shop.add('saved_order_items', {
    saved_order_id: id,
    quantity: 2,
    price_per_unit: 150,
    total_price: 300,
  })
  return id
}

async function recall() {
  await press('Active', 'tab')
  await press(/^Receipt #/)
  await press('Recall Order')
}

test("this location's orders stand under their days, the newest first", async () => {
  const completed = (day: number, hour: number, over: object) =>
    addOrder({ status: 'completed', created_at: new Date(2025, 2, day, hour).toISOString(), ...over })
  const customer_id = await shop.add('customers', { first_name: 'Juma', last_name: 'Said' })
  await completed(4, 9, { total_amount: 110 })
  await completed(3, 23, { total_amount: 500 })
  await completed(4, 17, { total_amount: 220, customer_id })
  await completed(4, 12, { location_id: await shop.add('pos_locations', { name: 'Harbour' }) })
  await addOrder({ status: 'active' })
  await renderScreen(<SavedOrdersScreen />)

  await screen.findByText('03 Mar 2025 (1)')
  expect(screen.getAllByText('04 Mar 2025 (2)')[0]).toBeVisible()
  expect(screen.getAllByText(/^TOTAL: \D*330/)[0]).toBeVisible()
  expect(screen.getAllByRole('button', { name: /, / }).map(({ props }) => props.accessibilityLabel)).toEqual(
    [/^Juma Said, \D*220/, /^Receipt #\w{4}, \D*110/, /500/].map((text) => expect.stringMatching(text)),
  )
})

test('a member who may see only their own tickets sees neither the others nor their sum', async () => {
  const { id } = await workAs('staff')
  await addOrder({ status: 'completed', total_amount: 110, created_by: id })
  await addOrder({ status: 'completed', total_amount: 500 })
  await renderScreen(<SavedOrdersScreen />)
  await screen.findAllByText(/^TOTAL: \D*110/)
  expect(screen.getAllByRole('button', { name: /^Receipt #/ })).toHaveLength(1)
})

test('a completed order shows what its record holds, and no invented tax or payment', async () => {
  await addOrder({ status: 'completed', total_amount: 280, discount_amount: 45 })
  await renderScreen(<SavedOrdersScreen />)
  await press(/^Receipt #/)
  await screen.findByText('Custom Amount x 2')
  for (const text of ['Paid', 'Completed (1)', /^\D*325/]) expect(screen.getByText(text)).toBeVisible()
  expect(screen.queryAllByText(/^(Cash|Tax|Recall Order)$/).length).toBe(0)
})

test('an open order shows the additive tax that a merge or split left out of its total', async () => {
  const levy = { name: 'Levy', rate: 10, collection_method: 'additive', apply_to_all: true }
  await shop.add('pos_taxes', { ...levy, location_id: shop.locationId })
  await addOrder({ status: 'active' })
  await renderScreen(<SavedOrdersScreen />)
  await press('Active', 'tab')
  await screen.findByRole('button', { name: /^Receipt #\w{4}, \D*330/ })
})

test('offline the list does not look empty', async () => {
  await renderScreen(<SavedOrdersScreen />)
  await screen.findByText('There are no completed orders')
  act(goOffline)
  await screen.findByText('You are offline')
  await act(goOnline)
  await screen.findByText('There are no completed orders')
})

test('older orders come as the list is scrolled, and a refresh begins at the newest again', async () => {
  const orders = Array.from({ length: 150 }, (_, hour) => ({
    location_id: shop.locationId,
    status: 'completed',
    created_at: new Date(2025, 2, 8, -hour).toISOString(),
  }))
  await shop.client.from('saved_orders').insert(orders).throwOnError()
  await renderScreen(<SavedOrdersScreen />)
  const list = () => screen.UNSAFE_getByType(FlashList).props
  const countOrders = () => list().data?.filter((row: object) => 'status' in row).length
  await waitFor(() => {
    act(() => void list().onEndReached?.())
    expect(countOrders()).toBe(150)
  })
  act(() => void list().onRefresh?.())
  await waitFor(() => expect(countOrders()).toBeLessThan(150))
})

test('offline what was read stays, and a list that is opened has what the device knows', async () => {
  const notice = 'You are offline. Only orders that this device knows are shown.'
  await addOrder({ status: 'completed', total_amount: 220 })
  await addOrder({ status: 'active', total_amount: 110 })
  await ticketService.fetchTicketsCacheFirst(shop.userId, { status: 'active' })
  await addOrder({ status: 'active', total_amount: 100 })
  await renderScreen(<SavedOrdersScreen />)
  await screen.findAllByText(/^TOTAL: \D*220/)
  act(goOffline)
  expect(screen.getAllByText(/^TOTAL: \D*220/)[0]).toBeVisible()
  expect(screen.queryByText(notice)).toBeNull()

  await press('Active', 'tab')
  await screen.findByText(notice)
  await press(/^Receipt #/)
  await screen.findByText(/ x 2$/)
  await act(goOnline)
  await screen.findAllByText(/^TOTAL: \D*210/)
  expect(screen.queryByText(notice)).toBeNull()
})

test("a billed order goes into the cart with a manager's PIN only", async () => {
  const [manager, cashier] = [await hire('manager'), await workAs('cashier')]
  const id = await addOrder({ bill_print_count: 1 })
  const { cart, router } = await renderScreen(<SavedOrdersScreen />)
  await recall()
  for (const digit of cashier.pin_code) await press(digit)
  await screen.findByText('Enter a valid owner or manager PIN')
  expect(cart.getState().items).toEqual([])

  for (const digit of manager.pin_code) await press(digit)
  await waitFor(() => expect(router.dismissTo).toHaveBeenCalledWith('/(auth)/(tabs)'))
  expect(cart.getState()).toMatchObject({ currentTicketId: id, items: [{ quantity: 2 }] })
  await waitFor(async () =>
    expect(await shop.read('ticket_action_events')).toMatchObject([
      { status: 'succeeded', approved_by: manager.id },
    ]),
  )
})

test('an order in the cart that is saved nowhere is not dropped without a word', async () => {
  const id = await addOrder({})
  const { cart } = await renderScreen(<SavedOrdersScreen />)
  act(() => void cart.getState().addItem(anItem({ variations: [aVariation({ track_stock: false })] })))
  const { items } = cart.getState()
  await recall()
  expect(await answerAlert('Keep it')).toMatchObject({ title: 'Unsaved order' })
  expect(cart.getState().items).toBe(items)
  await recall()
  await answerAlert('Drop it')
  await waitFor(() => expect(cart.getState().currentTicketId).toBe(id))
})

test('a refusal, and an order that the cart cannot take, are told', async () => {
  await shop.add('saved_orders', { location_id: shop.locationId })
  const { router } = await renderScreen(<SavedOrdersScreen />)
  const answer = refuseCalls('authorize_ticket_action')
  await recall()
  expect((await answerAlert()).title).toBe('Action Denied')
  answer()

  await recall()
  expect((await answerAlert()).message).toBe('No items found in this ticket.')
  expect((await answerAlert()).title).toBe('Order Recall Failed')
  expect(router.dismissTo).not.toHaveBeenCalled()
})
