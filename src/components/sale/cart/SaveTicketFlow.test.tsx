import { act, screen, waitFor } from '@testing-library/react-native'
import type { ReactElement } from 'react'

import { anItem, aVariation } from '@test/catalog'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert, toasts } from '@test/notices'
import { startPrinter } from '@test/printer'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { scanInto } from '@test/scan-into'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'

import {
  listPhoneRequests,
  type PhoneRequest,
  savePhoneRequest,
} from '@/services/app/checkout/phone-requests/stored-requests'
import { saleIdOf } from '@/services/domain/cart/cart-line'
import type { POSCart } from '@/services/domain/cart/cart-store'
import { showToast } from '@/services/domain/app-functions'
import { currentSaleOrigin } from '@/services/domain/payments/make-sale'
import { ticketService } from '@/services/domain/ticket-service'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { supabase } from '@/services/platform/supabase'
import { ThermalPrinterService } from '@/services/domain/printing'
import * as tableService from '@/services/domain/table-service/tables'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { BackgroundOrderReceiver } from '@/components/tickets/BackgroundOrderReceiver'

import { CartSidePanel } from './CartSidePanel'

let shop: Shop

async function openCart(business_type = 'Restaurant', receiver?: ReactElement) {
  shop = await signInToShop({ business_type })
  const here = { user_id: shop.userId, location_id: shop.locationId }
  const id = await shop.add('pos_items', { ...here, name: 'Pilau', price: 5000 })
  const variationId = await shop.add('pos_variations', { ...here, item_id: id, name: 'Regular', price: 5000 })
  const pilau = anItem({
    id,
    name: 'Pilau',
    variations: [aVariation({ id: variationId, track_stock: false })],
  })
  const { cart } = await renderScreen(
    <>
      {receiver}
      <CartSidePanel onToast={showToast} />
    </>,
    { size: TABLET },
  )
  const order = () => act(() => void cart.getState().addItem(pilau))
  order()

  /** A ticket, which the cart takes up, with one line of dishes at 300 each. `addRound` orders the same elsewhere. */
  async function takeUpTicket(
    ticket: object = {},
    { quantity = 1, ...line }: { quantity?: number; item_id?: string } = {},
  ) {
    const saved_order_id = await shop.add('saved_orders', { ...here, ticket_name: 'Bar 2', ...ticket })
    const round = { saved_order_id, quantity, price_per_unit: 300, total_price: 300 * quantity, ...line }
    const addRound = () => shop.add('saved_order_items', round)
    const lineId = await addRound()
    await act(() => cart.getState().recallOrder(saved_order_id))
    return { id: saved_order_id, lineId, addRound }
  }
  return { cart, here, order, takeUpTicket }
}

const BILLED = { bill_print_count: 1 }

async function attachKitchen() {
  const printer = await startPrinter('Kitchen')
  await ThermalPrinterService.savePrinterConnection(printer.record)
  const assigned = { enabled: true, assignedPrinterId: printer.record.id }
  usePrinterProfilesStore.getState().updateProfile('profile-kitchen-default', assigned)
  return printer
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})

afterEach(() => jest.restoreAllMocks())

test('only a restaurant keeps tickets', async () => {
  await openCart('Retail')
  await press('Actions')
  expect(screen.getByText('Clear the cart')).toBeVisible()
  expect(screen.queryAllByText(/^(Send|Save as ticket)$/).length).toBe(0)
})

test('a cart is sent to a free table and to the kitchen', async () => {
  const { here } = await openCart()
  const kitchen = await attachKitchen()
  const table_id = await shop.add('pos_tables', { ...here, name: 'Window' })
  const taken = await shop.add('pos_tables', { ...here, name: 'Door' })
  await shop.add('saved_orders', { ...here, table_id: taken, status: 'active' })

  await press('Actions')
  await press('Save as ticket')
  expect(await screen.findByRole('tab', { name: 'Door · busy' })).toBeDisabled()
  await press('Window', 'tab')
  await press('No table', 'tab')
  expect(screen.getByLabelText('Ticket name')).toHaveDisplayValue('')
  await press('Window', 'tab')
  await press('Save')
  await screen.findByText('Ticket "Window" has been saved successfully and sent to kitchen printers.')
  expect(kitchen.jobs).toEqual([expect.stringContaining('1 x Pilau')])
  expect(await shop.read('saved_orders', { table_id })).toMatchObject([{ ticket_name: 'Window' }])
  await kitchen.switchOff()
})

test('a scan into the name of a ticket neither names it nor sends it off', async () => {
  const { here } = await openCart()
  await press('Send')
  await fill('Ticket name', 'Ali')
  scanInto('Ticket name', '20000001')
  await waitFor(() => expect(toasts()).toEqual(['Not added: the order is being saved.']))
  expect(screen.getByLabelText('Ticket name')).toHaveDisplayValue('Ali')
  expect(await shop.read('saved_orders', { location_id: here.location_id })).toEqual([])
})

test('a round for guests who were moved meanwhile goes to the table where they sit', async () => {
  const { order, takeUpTicket } = await openCart()
  const kitchen = await attachKitchen()
  const { id } = await takeUpTicket({ ticket_name: 'Window' })
  order()
  await press('Send')
  await shop.client.from('saved_orders').update({ ticket_name: 'Door' }).eq('id', id).throwOnError()
  await press('Update')
  await screen.findByText(/^Ticket "Door" has been updated successfully/)
  expect(kitchen.jobs).toEqual([expect.stringMatching(/Door[^]*1 x Pilau/)])
  await kitchen.switchOff()
})

test('what is in a partly paid bill is no order of other guests', async () => {
  const { cart, order, takeUpTicket } = await openCart()
  await takeUpTicket()
  order()
  act(() => {
    const split = useSplitPaymentStore.getState()
    split.startEqual(cart.getState().total, 2, { cartItems: cart.getState().items })
    split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
  })
  await press('Send')
  await fill('Ticket name', 'Door')
  await press('Update')
  expect(await answerAlert()).toMatchObject({ title: 'Cannot Update' })
  act(() => useSplitPaymentStore.getState().reset())
})

test('who moves guests is to tell the kitchen, whose slips name their old table', async () => {
  const { takeUpTicket } = await openCart()
  const kitchen = await attachKitchen()
  await takeUpTicket({ ticket_name: 'Window' })
  await press('Send')
  await fill('Ticket name', 'Door')
  await press('Update')
  await screen.findByText('Tell the kitchen: "Window" is now "Door".')
  await kitchen.switchOff()
})

describe('a table that another register takes while the dialog is open', () => {
  async function openDialog() {
    const { here } = await openCart()
    const table_id = await shop.add('pos_tables', { ...here, name: 'Window' })
    await press('Send')
    await press('Auto-print department tickets', 'switch')
    await screen.findByRole('tab', { name: 'Window' })
    const take = () => shop.add('saved_orders', { ...here, table_id, ticket_name: 'Asha' })
    return { take, save: () => press('Save'), stored: () => shop.read('saved_orders', { table_id }) }
  }

  test('is shown as busy', async () => {
    const { take } = await openDialog()
    await take()
    expect(await screen.findByRole('tab', { name: 'Window · busy' })).toBeDisabled()
  })

  test('gets another ticket only when the waiter says so', async () => {
    const { take, save, stored } = await openDialog()
    await press('Window', 'tab')
    await supabase.removeAllChannels()
    await take()
    await save()
    expect(await answerAlert('Pick another')).toEqual({
      title: 'Table taken',
      message: 'This table has an open ticket already: Asha. Save another one there?',
    })
    expect(await stored()).toHaveLength(1)
    // The table stays chosen, and says that it is taken.
    expect(await screen.findByRole('tab', { name: 'Window · busy' })).toBeSelected()

    await save()
    await answerAlert('Save anyway')
    await screen.findByText(/^Ticket "Window" has been saved successfully/)
    expect(await stored()).toHaveLength(2)
  })
})

test.each([
  {
    answer: 'New order',
    told: 'saved',
    window: { ticket_name: 'Window', total_amount: 300 },
    door: { ticket_name: 'Door', total_amount: 1250.5, customer_id: null },
  },
  {
    answer: 'Move ticket',
    told: 'updated',
    window: undefined,
    door: { ticket_name: 'Door', total_amount: 1550.5 },
  },
])(
  'new dishes for another table, while a ticket is still in the cart: $answer',
  async ({ answer, told, window, door }) => {
    const { here, order, takeUpTicket } = await openCart()
    const table_id = await shop.add('pos_tables', { ...here, name: 'Window' })
    await shop.add('pos_tables', { ...here, name: 'Door' })
    const customer_id = await shop.add('customers', { user_id: shop.userId, first_name: 'Asha' })
    await takeUpTicket({ table_id, customer_id, ticket_name: 'Window', total_amount: 300 })
    order()
    await press('Send')
    await press('Door', 'tab')
    await press('Update')
    expect(await answerAlert('Cancel')).toEqual({
      title: 'Whose order is this?',
      message:
        '"Window" is still in the cart. Does it move to "Door" with what was added (1 × Pilau), or is that a new order? The ticket then stays as it was.',
    })
    expect(await shop.read('saved_orders')).toMatchObject([{ ticket_name: 'Window', total_amount: 300 }])
    await press('Update')
    await answerAlert(answer)
    await screen.findByText(new RegExp(`^Ticket "Door" has been ${told} successfully`))
    expect(await shop.read('saved_orders', { ticket_name: 'Door' })).toMatchObject([door])
    expect(await shop.read('saved_orders', { table_id })).toMatchObject(window ? [window] : [])
  },
)

test.each([
  { answer: 'Next customer', total_amount: 1250.5, phonePaysTicket: false },
  { answer: 'Same customer', total_amount: 2501, phonePaysTicket: true },
])(
  'a dish that is sent while a phone has yet to pay for what was in the cart: $answer',
  async ({ answer, total_amount, phonePaysTicket }) => {
    const { cart, order } = await openCart()
    const { items: cartItems } = cart.getState()
    const sale = { amount: 1250.5, cartItems, paymentType: 'M-Pesa', phone: '255712345678' }
    const request = { key: 'lunch', sale, saleId: saleIdOf(cartItems), sentAt: Date.now(), part: null }
    savePhoneRequest({ ...request, origin: currentSaleOrigin() } as PhoneRequest)
    order()
    await press('Send')
    await fill('Ticket name', 'Ali')
    await press('Save')
    expect(await answerAlert('Cancel')).toMatchObject({ title: 'Whose order is this?' })
    await press('Save')
    await answerAlert(answer)
    await screen.findByText(/^Ticket "Ali" has been saved successfully/)
    const tickets = await shop.read('saved_orders')
    expect(tickets).toMatchObject([{ ticket_name: 'Ali', total_amount }])
    expect(listPhoneRequests()[0]!.saleId === tickets[0].id).toBe(phonePaysTicket)
  },
)

test('what was added to a ticket that was paid elsewhere is told of as a new one', async () => {
  const { order, takeUpTicket } = await openCart()
  const { id } = await takeUpTicket({ ticket_name: 'Window' })
  order()
  await shop.client.from('saved_orders').update({ status: 'completed' }).eq('id', id).throwOnError()
  await press('Send')
  await press('Update')
  expect(await answerAlert('New ticket')).toMatchObject({ title: 'Already completed' })
  await screen.findByText(/^Ticket "Window" has been saved successfully/)
})

describe('a ticket whose payment sheet was closed is still in the cart', () => {
  const question = {
    title: 'Whose order is this?',
    message:
      'Payment was asked for "Window", which is still in the cart. Is what was added since then (1 × Pilau) the next customer\'s order, or of the same one?',
  }

  async function leaveUnpaid() {
    const { cart, here, order } = await openCart()
    await act(async () => void (await workAs('cashier')))
    const id = await shop.add('saved_orders', { ...here, ticket_name: 'Window', total_amount: 300 })
    const round = { saved_order_id: id, quantity: 1, price_per_unit: 300, total_price: 300 }
    await shop.add('saved_order_items', round)
    await act(() => cart.getState().recallOrder(id))
    const { items, prepareTicketForPayment } = cart.getState()
    return { cart, order, toPay: () => act(() => prepareTicketForPayment({ id, name: 'Window', items })) }
  }

  test('the next customer does not pay for its guests', async () => {
    const { cart, order, toPay } = await leaveUnpaid()
    await toPay()
    order()
    await press(/^Charge .*1,550/)
    expect(await answerAlert('Next customer')).toEqual(question)
    await screen.findByText('Split amount')
    expect(cart.getState()).toMatchObject({
      currentTicketId: null,
      total: 1250.5,
      items: [{ name: 'Pilau' }],
    })
    expect(await shop.read('saved_orders')).toMatchObject([{ ticket_name: 'Window', total_amount: 300 }])
  })

  test('its guests order one more and are asked once, and never when their ticket was opened to add to it', async () => {
    const { order, toPay } = await leaveUnpaid()
    order()
    await press(/^Charge .*1,550/)
    await press('Close')
    await toPay()
    order()
    await press(/^Charge .*1,550/)
    expect(await answerAlert('Same customer')).toEqual(question)
    await press('Close')
    await press(/^Charge .*1,550/)
    await screen.findByText('Split amount')
    expect(alerts()).toEqual([])

    // This one may be the next customer's.
    await press('Close')
    order()
    await press(/^Charge .*2,801/)
    expect((await answerAlert('Cancel')).message).toContain('(2 × Pilau)')
  })
})

describe('a dish that is rung up once all was taken off a ticket', () => {
  async function exchange() {
    const { cart, here, order, takeUpTicket } = await openCart()
    await shop.add('pos_tables', { ...here, name: 'Door' })
    const { id } = await takeUpTicket({ ticket_name: 'Window', total_amount: 300 })
    act(() => void cart.getState().updateItemQuantity(cart.getState().items[0]!.id, 0))
    order()
    return { cart, readLines: () => shop.read('saved_order_items', { saved_order_id: id }) }
  }

  test('is on the ticket in its place when it is saved', async () => {
    const { readLines } = await exchange()
    await press('Send')
    await press('Update')
    await screen.findByText(/^Ticket "Window" has been updated successfully/)
    expect(await readLines()).toMatchObject([{ total_price: 1250.5 }])
  })

  test('is a sale of its own when it is charged, with its discount, and the ticket stays open', async () => {
    const { cart, readLines } = await exchange()
    act(() => cart.getState().applyDiscount(50))
    await press(/^Charge .*1,200/)
    await screen.findByText('Split amount')
    const advice = '"Window" stays open as it was. Void it if its guest has paid now.'
    expect([alerts(), toasts().at(-1)]).toEqual([[], advice])
    expect(cart.getState()).toMatchObject({ currentTicketId: null, total: 1200.5 })
    expect(await readLines()).toMatchObject([{ total_price: 300 }])
  })

  test('is a new order when it is for another table, and the ticket stays open', async () => {
    const { readLines } = await exchange()
    await press('Send')
    await press('Door', 'tab')
    await press('Update')
    await screen.findByText(/^Ticket "Door" has been saved successfully/)
    expect(alerts()).toEqual([])
    expect(await readLines()).toMatchObject([{ total_price: 300 }])
    expect(await shop.read('saved_orders', { ticket_name: 'Door' })).toMatchObject([{ total_amount: 1250.5 }])
  })
})

test('tables that come late are announced, and there is room for them', async () => {
  await openCart()
  let answer = () => {}
  const noTables = new Promise<[]>((resolve) => (answer = () => resolve([])))
  jest.spyOn(tableService, 'getTablesWithStatus').mockReturnValue(noTables)
  await press('Send')
  screen.getByRole('tab', { name: 'No table' })
  expect(screen.getByRole('tab', { name: 'Loading tables...' })).toBeDisabled()
  act(answer)
  await waitFor(() => expect(screen.queryByRole('tab', { name: 'No table' })).toBeNull())
})

test('the next order finds the tables at once, however long ago the last one was', async () => {
  const { here } = await openCart()
  await shop.add('pos_tables', { ...here, name: 'Window' })
  await press('Send')
  await screen.findByRole('tab', { name: 'Window' })
  jest.useFakeTimers({ advanceTimers: true })
  await press('Close')
  act(() => jest.advanceTimersByTime(600_000))
  jest.useRealTimers()
  jest.spyOn(tableService, 'getTablesWithStatus').mockReturnValue(new Promise(() => {}))
  await press('Send')
  screen.getByRole('tab', { name: 'Window' })
})

test('a dead printer does not hold up the next order, and the cashier learns of it', async () => {
  await openCart()
  await (await attachKitchen()).switchOff()
  await press('Send')
  await fill('Ticket name', '  Juma ')
  await press('Save')
  await screen.findByText('No sale')
  expect(screen.queryAllByText(/^Not printed yet/).length).toBe(0)
  await screen.findByText('Ticket "Juma" has been saved successfully.')
  await screen.findByText('Not printed yet: ticket "Juma" (Kitchen). Kitchen cannot be reached.')
})

test('a register that prints for some departments only says so when a dish is left out', async () => {
  await openCart()
  const kitchen = await attachKitchen()
  act(() => void useTicketDisplaySettingsStore.getState().setDepartmentFilterIds(['bar']))
  await press('Send')
  await fill('Ticket name', 'Juma')
  await press('Save')
  await screen.findByText(
    'Ticket "Juma" has been saved successfully. This register prints only for the departments chosen in its ticket settings.',
  )
  expect(kitchen.jobs).toEqual([])
  act(() => void useTicketDisplaySettingsStore.getState().setDepartmentFilterIds([]))
  await kitchen.switchOff()
})

test('a note for a dish that the kitchen has on paper is for the waiter to tell', async () => {
  const { cart } = await openCart()
  const kitchen = await attachKitchen()
  await press('Send')
  await fill('Ticket name', 'Juma')
  await press('Save')
  await screen.findByText(/saved successfully and sent to kitchen printers/)
  const [{ id }] = await shop.read('saved_orders', { ticket_name: 'Juma' })
  await act(() => cart.getState().recallOrder(id))
  act(() => cart.getState().updateItemNote(cart.getState().items[0]!.id, 'no nuts'))
  await press('Send')
  await press('Update')
  await screen.findByText('Tell the kitchen what has changed on "Juma": only new items are printed.')
  expect(kitchen.jobs).toHaveLength(1)
  await kitchen.switchOff()
})

test('the till that prints for all names what is changed at it, and ends with what holds', async () => {
  const { cart } = await openCart('Restaurant', <BackgroundOrderReceiver />)
  const kitchen = await attachKitchen()
  act(() => void useTicketDisplaySettingsStore.getState().setAutoPrintReceivedTickets(true))
  await press('Send')
  await fill('Ticket name', 'Juma')
  await press('Save')
  await screen.findByText(/saved successfully and sent to kitchen printers/)
  const [{ id }] = await shop.read('saved_orders', { ticket_name: 'Juma' })
  for (const note of ['no nuts', 'no nuts, allergic', '']) {
    await act(() => cart.getState().recallOrder(id))
    act(() => cart.getState().updateItemNote(cart.getState().items[0]!.id, note))
    await press('Send')
    await press('Update')
    await screen.findByText('No sale')
  }
  const changes = () => toasts().filter((text) => text.startsWith('Tell the kitchen'))
  await waitFor(() => expect(changes().at(-1)).toMatch(/"Juma": 1 x Pilau: no note\.$/))
  expect(kitchen.jobs).toHaveLength(1)
  act(() => void useTicketDisplaySettingsStore.getState().setAutoPrintReceivedTickets(false))
  await kitchen.switchOff()
})

test('a phone whose tickets the till prints says nothing of printers, but who has to tell the kitchen of a change', async () => {
  const { cart } = await openCart()
  for (const { id } of usePrinterProfilesStore.getState().profiles)
    usePrinterProfilesStore.getState().updateProfile(id, { assignedPrinterId: null })
  const metadata = { printsTickets: true, printsReceivedTickets: true }
  await shop.add('pos_devices', { device_uid: 'till', location_id: shop.locationId, metadata })
  await press('Send')
  await fill('Ticket name', 'Juma')
  await press('Save')
  await waitFor(() => expect(toasts()).toEqual(['Ticket "Juma" has been saved successfully.']))

  const [{ id }] = await shop.read('saved_orders', { ticket_name: 'Juma' })
  await act(() => cart.getState().recallOrder(id))
  act(() => cart.getState().updateItemNote(cart.getState().items[0]!.id, 'no nuts'))
  await press('Send')
  await press('Update')
  await screen.findByText('Tell the kitchen what has changed on "Juma": only new items are printed.')
  expect(toasts().filter((text) => text.includes('printer'))).toEqual([])
})

test.each([
  {
    why: 'none was ever set up',
    assignedPrinterId: null,
    told: ['Ticket "Juma" has been saved successfully. This register has no kitchen printer.'],
  },
  {
    why: 'over a slow line, another register may print',
    arrange: () => holdAnswers('pos_devices').release,
    assignedPrinterId: null,
    told: ['Ticket "Juma" has been saved successfully.'],
  },
  {
    why: 'without a network, no other register hears of the ticket',
    arrange: () => act(async () => reportNetworkState({ isConnected: false, isInternetReachable: false })),
    assignedPrinterId: null,
    told: ['Ticket "Juma" has been saved successfully. This register has no kitchen printer.'],
  },
  {
    why: 'its printer was removed',
    assignedPrinterId: 'gone',
    told: ['Ticket "Juma" has been saved successfully.', 'Failed to print ticket "Juma" (Kitchen)'],
  },
])('a register without a kitchen printer tells of a failure only where one is missed: $why', async (one) => {
  await openCart()
  const { assignedPrinterId, told, arrange } = one
  for (const { id } of await ThermalPrinterService.getSavedPrinters())
    await ThermalPrinterService.removePrinter(id)
  for (const { id } of usePrinterProfilesStore.getState().profiles)
    usePrinterProfilesStore.getState().updateProfile(id, { assignedPrinterId })
  await arrange?.()
  await press('Send')
  await fill('Ticket name', 'Juma')
  await press('Save')
  await waitFor(() => expect(toasts()).toEqual(told))
  reportNetworkState({ isConnected: true, isInternetReachable: true })
})

test('a register that leaves the kitchen to a till says when that is off, but only of new dishes', async () => {
  const { cart } = await openCart()
  useTicketDisplaySettingsStore.setState({ printTicketsOnSave: false })
  const assigned = { enabled: true, assignedPrinterId: 'receipts' }
  usePrinterProfilesStore.getState().updateProfile('profile-kitchen-default', assigned)
  const metadata = { printsTickets: true, printsReceivedTickets: true }
  const last_seen_at = new Date(Date.now() - 200_000).toISOString()
  const till = { device_uid: 'till', location_id: shop.locationId, metadata, last_seen_at }
  await shop.add('pos_devices', till)
  await press('Send')
  await fill('Ticket name', 'Juma')
  await press('Save')
  await screen.findByText(
    'Ticket "Juma" has been saved successfully. To print it, the register with the kitchen printer must be running, with "Auto-print received tickets" switched on.',
  )

  const [{ id }] = await shop.read('saved_orders', { ticket_name: 'Juma' })
  await act(() => cart.getState().recallOrder(id))
  await press('Send')
  await press('Update')
  await screen.findByText('Ticket "Juma" has been updated successfully.')
  useTicketDisplaySettingsStore.getState().reset()
})

test("a billed ticket is updated with a manager's PIN", async () => {
  const { order, takeUpTicket } = await openCart()
  const [manager, cashier] = [await hire('manager'), await hire('cashier')]
  const { id } = await takeUpTicket(BILLED)
  order()
  await press('Send')
  await press('Auto-print new items only', 'switch')
  await press('Update')
  await screen.findByText('Manager approval required')

  for (const digit of cashier.pin_code) await press(digit)
  await screen.findByText('Enter a valid owner or manager PIN')
  for (const digit of manager.pin_code) await press(digit)
  await screen.findByText('Ticket "Bar 2" has been updated successfully.')
  expect(await shop.read('saved_order_items', { saved_order_id: id })).toHaveLength(2)
})

test.each([
  {
    why: 'fewer dishes',
    lower: (cart: POSCart) => void cart.updateItemQuantity(cart.items[0]!.id, 1),
    label: /^Charge .*300/,
  },
  {
    why: 'a lower price',
    lower: (cart: POSCart) => cart.updateItemPrice(cart.items[0]!.id, 100),
    label: /^Charge .*300/,
  },
])("a billed ticket is charged for less than its bill with a manager's PIN alone: $why", async (one) => {
  const { cart, takeUpTicket } = await openCart()
  const manager = await hire('manager')
  await act(async () => void (await workAs('cashier')))
  await takeUpTicket(BILLED, { quantity: 3 })
  act(() => one.lower(cart.getState()))
  await press(one.label)
  await screen.findByText('Manager approval required')
  expect(screen.queryAllByText('Split amount').length).toBe(0)
  for (const digit of manager.pin_code) await press(digit)
  await screen.findByText('Split amount')

  // The approval was given for what the manager saw.
  await press('Close')
  act(() => cart.getState().updateItemPrice(cart.getState().items[0]!.id, 50))
  await press(/^Charge /)
  await screen.findByText('Manager approval required')
  await press('Close')
  await press('Send')
  await press('Update')
  await screen.findByText('Manager approval required')
})

test.each([
  {
    why: 'more dishes',
    change: (cart: POSCart) => void cart.updateItemQuantity(cart.items[0]!.id, 4),
    label: /^Charge .*1,200/,
  },
  { why: 'a discount', change: (cart: POSCart) => cart.applyDiscount(600), label: /^Charge .*300/ },
])('a billed ticket is charged without a PIN after $why', async ({ change, label }) => {
  const { cart, takeUpTicket } = await openCart()
  await act(async () => void (await workAs('cashier')))
  await takeUpTicket(BILLED, { quantity: 3 })
  act(() => change(cart.getState()))
  await press(label)
  await screen.findByText('Split amount')
})

test.each(['active', 'completed'])(
  'a recalled ticket is charged only while it is open: %s',
  async (status) => {
    const { takeUpTicket } = await openCart()
    await act(async () => void (await workAs('cashier')))
    const { id } = await takeUpTicket()
    await shop.client.from('saved_orders').update({ status }).eq('id', id).throwOnError()
    await press(/^Charge/)
    if (status === 'active') return void (await screen.findByText('Split amount'))
    expect(await answerAlert()).toMatchObject({ message: 'This ticket has already been charged.' })
    expect(screen.queryAllByText('Split amount').length).toBe(0)
  },
)

describe('a ticket that another register has changed since the cart took it up', () => {
  async function takeUpChanged() {
    const opened = await openCart()
    await act(async () => void (await workAs('cashier')))
    const ticket = await opened.takeUpTicket({ ticket_name: 'Window', total_amount: 300 })
    return { ...opened, ...ticket, edit: (table: string) => shop.client.from(table as 'saved_orders') }
  }
  type ChangedTicket = Awaited<ReturnType<typeof takeUpChanged>>

  test.each([
    {
      what: 'a round',
      change: ({ addRound }: ChangedTicket) => addRound(),
      told: '1 × Unknown Item more. It now comes to TZS\u00a0600.00.',
    },
    {
      what: 'another dish in place of one',
      async change({ edit, here, lineId }: ChangedTicket) {
        const item_id = await shop.add('pos_items', { ...here, name: 'Lager' })
        await edit('saved_order_items')
          .update({ item_id } as object)
          .eq('id', lineId)
          .throwOnError()
      },
      told: '1 × Lager more, 1 × Unknown Item less. It now comes to TZS\u00a0300.00.',
    },
    {
      what: 'a discount',
      change: ({ edit, id }: ChangedTicket) =>
        edit('saved_orders').update({ discount_amount: 100, total_amount: 200 }).eq('id', id).throwOnError(),
      told: 'a discount of TZS\u00a0100.00. It now comes to TZS\u00a0200.00.',
    },
  ])('is charged as it is now, and nobody is asked: $what', async ({ change, told }) => {
    const opened = await takeUpChanged()
    await change(opened)
    await press(/^Charge .*300/)
    await screen.findByText('Split amount')
    expect([alerts(), toasts()]).toEqual([[], [`Another register has changed "Window": ${told}`]])
  })

  test('says where everything goes that the rest of a split payment does not pay', async () => {
    const { cart, order, addRound } = await takeUpChanged()
    act(() => {
      const split = useSplitPaymentStore.getState()
      split.startByAmount(300, 100, { cartItems: cart.getState().items })
      split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
    })
    await addRound()
    await act(() => cart.getState().recallOrder(cart.getState().currentTicketId!))
    order()
    await press(/^Charge/)
    await answerAlert('Same customer')
    const { message } = await answerAlert('Continue')
    expect(message).toContain('(1 × Unknown Item) goes on a new ticket.')
    expect(message).toContain('(1 × Pilau) stays in the cart, to be charged after that.')
    await screen.findByText('Final part')
    act(() => useSplitPaymentStore.getState().reset())
  })

  test('asks what to charge if the ticket was changed here too, and says what has changed and what is due', async () => {
    const { order, addRound, edit, id } = await takeUpChanged()
    order()
    await addRound()
    await edit('saved_orders').update({ total_amount: 600 }).eq('id', id).throwOnError()
    // Over a slow line, the list has shown it already.
    await ticketService.fetchRemoteTicketsWithItems(shop.userId)
    const { release } = holdAnswers('tickets_with_team_info')
    await press(/^Charge/)
    await waitFor(() => expect(alerts()).toHaveLength(1), { timeout: 5000 })
    release()
    expect(await answerAlert('Reload')).toEqual({
      title: 'Ticket changed',
      message:
        'Another register has changed "Window": 1 × Unknown Item more. It comes to TZS\u00a0600.00 there, and to TZS\u00a01,550.50 here. Reload it to charge what it is there? Changes made here are lost by that. Then ring up again: 1 × Pilau.',
    })
    await screen.findByText('Window (2)')
    await press(/^Charge .*600/)
    await screen.findByText('Split amount')
  })
})

test.each([
  { to: 'a customer', taps: ['Actions', 'Add customer'] },
  { to: 'a ticket', taps: ['Send'] },
  { to: 'a discount', taps: ['Add discount'] },
])(
  'a payment that was asked for over a slow line does not come up over what the cashier went on to: $to',
  async ({ taps }) => {
    const { takeUpTicket } = await openCart()
    await act(async () => void (await workAs('cashier')))
    await takeUpTicket(BILLED)
    const { whenAsked, release } = holdAnswers('tickets_with_team_info')
    const reading = jest.spyOn(ticketService, 'findLatestTicket')
    await press(/^Charge/)
    await act(whenAsked)
    expect(screen.getByRole('button', { name: /^Charge/ })).toBeBusy()
    for (const name of taps) await press(name)
    release()
    await act(() => reading.mock.results[0]!.value)
    expect(screen.queryAllByText('Split amount').length).toBe(0)
  },
)
