import { randomUUID } from 'node:crypto'

import { QueryClientProvider } from '@tanstack/react-query'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react-native'
import { useLocalSearchParams } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'
import { Alert, Text } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { POSCartContext } from '@/hooks/usePOSCart'
import { StartupTransitionContext, type StartupTransition } from '@/hooks/shell/useStartupTransition'
import { findHandOver } from '@/services/app/checkout/stored-hand-over'
import { createCart, type POSCart } from '@/services/domain/cart/cart-store'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { insertRecord, queryRecords } from '@/services/platform/database/records'
import { alertQueue, answerAlert, queueAlert } from '@/services/platform/device/alert-queue'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { appEvents } from '@/services/platform/events'
import { NetworkProvider } from '@/services/platform/network-handler'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { PaymentContext } from '@/types/cart'

import { anItem, aVariation } from '@test/catalog'
import { aMember, aRole } from '@test/team'
import { CartSidePanel } from './CartSidePanel'
import { SwipeDeleteAction } from './SwipeableCartRow'

// Nothing is laid out here, and a list without a size draws no rows.
const measuring = '@shopify/flash-list/dist/recyclerview/utils/measureLayout'
jest.mock('@shopify/flash-list/dist/recyclerview/utils/measureLayout', () => {
  const size = () => ({ x: 0, y: 0, width: 360, height: 800 })
  const measured = { measureParentSize: size, measureFirstChildLayout: size, measureItemLayout: size }
  return { ...jest.requireActual(measuring), ...measured }
})

const alert = jest.spyOn(Alert, 'alert').mockImplementation()
const soup = anItem({ name: 'soup', variations: [aVariation({ name: 'Large', price: 10 })] })

/** The cart beside the library, with three soups. */
function openCart() {
  const cart = createCart()
  cart.getState().addItem(soup, null, 3, [
    {
      option_id: 'chili',
      group_id: 'extras',
      group_name: 'Extras',
      type: 'addon',
      name: 'Chili',
      price: 2,
      quantity: 1,
    },
  ])
  const routes = {
    '(auth)/(tabs)/index': () => <CartSidePanel />,
    '(auth)/(modals)/payment-success': function PaymentSuccess() {
      return (
        <Text>{`Paid ${JSON.stringify(findHandOver(useLocalSearchParams<{ id: string }>().id)?.params)}`}</Text>
      )
    },
  }
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>
      <NetworkProvider>
        <StartupTransitionContext value={{ loadingScreenActive: false } as StartupTransition}>
          <POSCartContext value={cart}>{children}</POSCartContext>
        </StartupTransitionContext>
      </NetworkProvider>
    </QueryClientProvider>
  )
  renderRouter(routes, { initialUrl: '/', wrapper })
  return {
    sale: () => cart.getState(),
    change: (edit: (cart: POSCart) => void) => act(() => edit(cart.getState())),
    holdTicket: () => act(() => cart.setState({ currentTicketId: 'T' })),
  }
}

const press = (name: string | RegExp) => fireEvent.press(screen.getByRole('button', { name }))
const type = (label: string, text: string) => fireEvent.changeText(screen.getByLabelText(label), text)

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  alert.mockClear()
  useSplitPaymentStore.getState().reset()
  useTeamStore.setState({ ...useTeamStore.getInitialState(), sessionReadiness: 'ready' })
  reportNetworkState({ isConnected: false, isInternetReachable: false })
})
afterEach(() => queryClient.clear())

test('a line shows its goods and what they come to before its discount', () => {
  const { change, sale } = openCart()
  expect(screen.getByText('Current sale (1)')).toBeVisible()
  const line = screen.getByRole('button', { name: 'soup - Large' })
  expect(within(line).getByText('x3')).toBeVisible()
  expect(within(line).getByText('+ Chili ($2.00)')).toBeVisible()
  change((cart) =>
    cart.applyItemDiscount(sale().items[0]!.id, {
      id: 'guest',
      name: 'Guest',
      type: 'percentage',
      amount: 10,
    }),
  )
  expect(within(line).getByText('$36.00')).toBeVisible()
  expect(within(line).getByText('Guest: -$3.60')).toBeVisible()
  expect(screen.getByRole('button', { name: 'Charge $32.40' })).toBeVisible()
})

test('the discount of a dish that comes back with its ticket is shown and can be taken off', () => {
  const { change, sale } = openCart()
  change(({ prepareTicketForPayment, items: [line] }) => {
    void prepareTicketForPayment({ id: 'T', items: [{ ...line!, totalPrice: 30 }] })
  })
  press(/^soup/)
  fireEvent.press(screen.getAllByRole('button', { name: 'Edit' }).at(-1)!)
  expect(screen.getByText('CURRENT: $6.00')).toBeVisible()
  press('REMOVE')
  expect(sale().items).toMatchObject([{ totalPrice: 36 }])
})

test('a dish can be given away with its options, two of them too', async () => {
  queryClient.setQueryData(queryKeys.discounts.active(undefined), [
    { id: 'house', name: 'On the house', type: 'percentage', amount: 100, is_active: true },
  ])
  const { sale } = openCart()
  press(/^soup/)
  type('Quantity', '2')
  press('Add')
  fireEvent.press(screen.getByText('MANUAL'))
  type('Discount amount', '24.01')
  press('APPLY')
  expect(alert.mock.lastCall?.[1]).toBe('Discount cannot exceed the item total of $24.00.')
  type('Discount amount', '24')
  press('APPLY')
  expect(sale()).toMatchObject({ items: [{ quantity: 2, totalPrice: 0 }], total: 0 })
  fireEvent.press(screen.getAllByRole('button', { name: 'Edit' }).at(-1)!)
  press('REMOVE')
  expect(sale().total).toBe(24)
  press('Add')
  fireEvent.press(await screen.findByText('On the house'))
  expect(sale().total).toBe(0)
})

test('what was typed for a line is what the cart charges', () => {
  const { sale } = openCart()
  press(/^soup/)
  expect(screen.getByRole('header', { name: 'Soup' })).toBeVisible()
  type('Unit price', '12,5')
  type('Quantity', '2')
  type('Note', 'Not hot')
  press('Save $29.00')
  expect(sale().items[0]).toMatchObject({ customPrice: 12.5, quantity: 2, note: 'Not hot', totalPrice: 29 })
  expect(screen.queryByLabelText('Note')).toBeNull()
})

test.each([
  { typed: '1,500', price: 1500, why: 'thousands, as the register writes them' },
  { typed: '1,250,000.5', price: 1_250_000.5, why: 'millions' },
  { typed: '7,5', price: 7.5, why: 'a decimal comma' },
  { typed: '2.125', price: 2.125, why: 'that of a gram' },
  { typed: 'free', price: undefined, why: 'no number' },
])('price "$typed" is $price: $why', ({ typed, price }) => {
  const { sale } = openCart()
  press(/^soup/)
  for (let end = 1; end <= typed.length; end++) type('Unit price', typed.slice(0, end))
  expect(sale().items[0]!.customPrice).toBe(price)
  expect(screen.queryAllByText('Please enter a valid price.').length).toBe(price ? 0 : 1)
})

test.each(['', '  ', 'free', '3.400'])(
  'a price field with "%s" gives nothing away: saving waits for a price',
  (typed) => {
    const { sale } = openCart()
    press(/^soup/)
    type('Unit price', typed)
    press(/^Save/)
    expect(screen.getByLabelText('Unit price')).toBeVisible()
    expect(sale().items[0]).toMatchObject({ totalPrice: 36 })
    type('Unit price', '0')
    press(/^Save/)
    expect(screen.queryByLabelText('Unit price')).toBeNull()
    expect(sale().items[0]).toMatchObject({ customPrice: 0 })
  },
)

test.each([
  { typed: '2.', holds: 2, why: 'decimals are still to come' },
  { typed: '0', holds: 3, why: 'it may become 0.5' },
  { typed: '0.05', holds: 0.05, why: 'saffron is sold by the gram' },
  { typed: '0.0', holds: undefined, why: 'the field is left with nothing in it' },
  { typed: '11', holds: 3, why: 'there are only ten', field: '3' },
])('quantity "$typed" leaves $holds: $why', async ({ typed, holds, field = typed }) => {
  const { sale } = openCart()
  press(/^soup/)
  for (let end = 1; end <= typed.length; end++) type('Quantity', typed.slice(0, end))
  if (holds) await waitFor(() => expect(screen.getByLabelText('Quantity').props.value).toBe(field))
  fireEvent(screen.getByLabelText('Quantity'), 'blur')
  expect(sale().items[0]?.quantity).toBe(holds)
})

test.each([
  { field: 'Unit price', keys: ['10', '1', ''], why: 'erased key by key' },
  { field: 'Unit price', keys: ['4', ''], why: 'begun and taken back' },
  { field: 'Unit price', keys: ['4', '4x'], why: 'mistyped' },
  { field: 'Unit price', keys: ['3', '3.400'], why: 'perhaps meant in thousands' },
  { field: 'Quantity', keys: ['3', '', '2', ''], why: 'begun and taken back' },
])('a $field that was $why stays as it was, however the editor is left', ({ field, keys }) => {
  const { sale } = openCart()
  press(/^soup/)
  for (const text of keys) type(field, text)
  press('Close')
  expect(sale().items[0]).toMatchObject({ quantity: 3, totalPrice: 36 })
})

test('a line that is gone takes its editor with it, also when the same goods come back', () => {
  const { change, sale } = openCart()
  press(/^soup/)
  type('Quantity', '1')
  press('Decrease quantity')
  expect(sale().items).toEqual([])
  change((cart) => cart.addItem(soup))
  expect(screen.queryByText('Quantity')).toBeNull()
})

test.each([
  { mayDelete: true, left: 0, told: [] },
  { mayDelete: false, left: 1, told: ['Permission required'] },
])('a role decides who takes a line off a ticket: $mayDelete', ({ mayDelete, left, told }) => {
  const role = aRole({ permissions: { pos: { delete: mayDelete } } })
  useTeamStore.setState({ jobRoles: [role], currentTeamMember: aMember({ job_role_id: role.id }) })
  const { holdTicket, sale } = openCart()
  holdTicket()
  press(/^soup/)
  press('Remove soup')
  expect(sale().items).toHaveLength(left)
  expect(screen.queryAllByLabelText('Note')).toHaveLength(left)
  expect(alert.mock.calls.map(([title]) => title)).toEqual(told)
})

test('the discount chosen from the list goes with its sale only', async () => {
  queryClient.setQueryData(queryKeys.discounts.active(undefined), [
    { id: 'lunch', name: 'Lunch offer', type: 'amount', amount: 50, is_active: true },
  ])
  const { change, sale } = openCart()
  press('Add discount')
  fireEvent.press(await screen.findByText('Lunch offer'))
  expect(sale()).toMatchObject({ discountAmount: 36, total: 0 })
  expect(screen.getByRole('button', { name: 'Edit discount' })).toHaveTextContent(/Lunch offer/)

  change((cart) => {
    cart.clearCart()
    cart.addItem(soup)
  })
  expect(screen.getByRole('button', { name: 'Add discount' })).toHaveTextContent(/Add discount/)
})

test('a customer is found among those last seen, and goes with the sale', () => {
  const asha = {
    id: 'asha',
    first_name: 'Asha',
    last_name: 'Juma',
    phone_number: '0754 210 336',
    email: null,
  }
  const omari = { ...asha, id: 'omari', first_name: 'Omari', phone_number: null, email: 'omari@example.com' }
  queryClient.setQueryData(queryKeys.customers.list({ includeInactive: false }), [asha, omari])
  const { sale } = openCart()
  press('Actions')
  press('Add customer')
  type('Search customers', 'EXAMPLE')
  expect(screen.queryByText('Asha Juma')).toBeNull()
  type('Search customers', '4 21')
  press(/Asha Juma/)
  expect(sale().selectedCustomer).toBe(asha)
  expect(screen.getByText('Asha Juma')).toBeVisible()
  press('Remove Asha Juma')
  expect(sale().selectedCustomer).toBeNull()
  expect(screen.queryAllByText('Asha Juma').length).toBe(0)

  press('Actions')
  press('Add customer')
  press('Add customer')
  expect(alert.mock.lastCall?.[0]).toBe('Offline Mode')
})

test('a customer typed in while the connection goes is saved and attached', async () => {
  const owner = randomUUID()
  updateCurrentUserId(owner)
  const { sale } = openCart()
  act(() => reportNetworkState({ isConnected: true, isInternetReachable: true }))
  press('Actions')
  press('Add customer')
  press('Add customer')
  press('Save')
  expect(await screen.findAllByRole('alert')).toHaveLength(3)
  type('First Name', 'Neema')
  type('Last Name', 'Mushi')
  type('Phone Number', '0754 210 336')
  act(() => reportNetworkState({ isConnected: false, isInternetReachable: false }))
  press('Save')
  await waitFor(() => expect(sale().selectedCustomer).toMatchObject({ first_name: 'Neema', user_id: owner }))
  expect(await queryRecords('sync_queue', 'record_id = ?', [sale().selectedCustomer!.id])).toHaveLength(1)
})

test('the second tap on "Delete" does not edit the line that has come up there', () => {
  const [remove, edit] = [jest.fn(), jest.fn()]
  render(
    <>
      <SwipeDeleteAction isReachable onPress={remove} />
      <PressableOpacity accessibilityLabel="Next line" onPress={edit} />
    </>,
  )
  const tap = (name: string, timestamp: number) =>
    fireEvent.press(screen.getByRole('button', { name }), {
      nativeEvent: { pageX: 300, pageY: 200, timestamp },
    })
  tap('Remove item from cart', 1000)
  tap('Next line', 1150)
  expect([remove, edit].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
})

test('a payment that is not made leaves the sale as it was', () => {
  const { sale } = openCart()
  press('Charge $36.00')
  expect(screen.getByText('Select Payment Type Below')).toBeVisible()
  press('Close')
  expect(screen.queryByText('Select Payment Type Below')).toBeNull()
  expect(sale().total).toBe(36)
})

const cash = { paymentType: 'Cash Payment', paymentMethod: 'Cash' }
const { startByAmount, commitCurrentPart } = useSplitPaymentStore.getState()
const another: PaymentContext = { amount: 100, cartItems: [], source: 'tickets' }

test('the next part of a split is asked for as soon as it is due', () => {
  openCart()
  act(() => {
    startByAmount(100, 30, another)
    commitCurrentPart(cash)
    appEvents.emit('OPEN_PAYMENT_METHODS_FOR_SPLIT')
  })
  expect(screen.getByText('Final part')).toBeVisible()
  expect(screen.getByText('$70.00')).toBeVisible()
})

test('nothing is asked for when a phone has paid the last part in the moment of "Continue"', () => {
  openCart()
  act(() => appEvents.emit('OPEN_PAYMENT_METHODS_FOR_SPLIT'))
  expect(screen.queryByText('Select Payment Type Below')).toBeNull()
})

test('the sale screen that comes back late asks for the next part by itself', () => {
  startByAmount(100, 30, another)
  commitCurrentPart(cash)
  openCart()
  expect(screen.getByText('$70.00')).toBeVisible()
})

test('a split that survived a restart waits until the register is unlocked', () => {
  startByAmount(100, 30, another)
  useSplitPaymentStore.setState({ isRestored: true })
  useTeamStore.setState({ clockGateHasTeamMembers: true })
  openCart()
  expect(screen.queryByText('$30.00')).toBeNull()
  act(() => void useTeamStore.setState({ clockGateHasTeamMembers: false }))
  expect(screen.getByText('$30.00')).toBeVisible()
})

test('what an earlier run has taken is read before its split asks for more', () => {
  startByAmount(100, 30, another)
  useSplitPaymentStore.setState({ isRestored: true })
  queueAlert('Payment Successful', 'Taken before the register closed')
  openCart()
  expect(screen.queryByText('$30.00')).toBeNull()
  const [notice] = alertQueue.getState().alerts
  act(() => answerAlert(notice!.id, notice!.buttons[0]!))
  expect(screen.getByText('$30.00')).toBeVisible()
})

test('a sale that was paid in part comes back when the next customer has gone', async () => {
  const [customerId, owner] = [randomUUID(), randomUUID()]
  updateCurrentUserId(owner)
  await insertRecord('customers', { id: customerId, user_id: owner, first_name: 'Neema' })
  const { sale, change } = openCart()
  startByAmount(36, 10, { amount: 36, cartItems: sale().items, customerId })
  commitCurrentPart(cash)
  change((cart) => cart.clearCart())
  press('Unfinished sale: $26.00 due')
  expect(alert.mock.lastCall![1]).toMatch(
    /^\$10.00 has been taken for 3 × soup, which is not finished: \$26.00 is still due\./,
  )
  act(() => alert.mock.lastCall![2]!.find(({ text }) => text === 'Continue')!.onPress!())
  expect(screen.getByText('Final part')).toBeVisible()
  expect(screen.getByText('$26.00')).toBeVisible()
  // From there it may be sent as a ticket.
  expect(sale()).toMatchObject({ items: [{ name: 'soup', quantity: 3 }], total: 36 })
  expect(await screen.findByText('Neema')).toBeVisible()
})

test('of several customers who paid in part, whoever comes back first pays the rest', () => {
  const { sale, change } = openCart()
  for (const paid of [8, 9]) {
    change((cart) => (cart.clearCart(), cart.addItem(soup)))
    startByAmount(10, paid, { amount: 10, cartItems: sale().items })
    commitCurrentPart(cash)
  }
  // The second one's goods are still in the cart.
  expect(screen.queryByText('Unfinished sale: $1.00 due')).toBeNull()
  screen.getByText('Unfinished sale: $2.00 due')
  change((cart) => cart.clearCart())
  press('Unfinished sale: $1.00 due')
  act(() => alert.mock.lastCall![2]!.find(({ text }) => text === 'Continue')!.onPress!())
  expect(screen.getByText('$1.00')).toBeVisible()
  expect(screen.getByText('Unfinished sale: $2.00 due')).toBeVisible()
})

test('the cart tells what is still due after a part was paid and the sheet closed', () => {
  const { sale, change } = openCart()
  act(() => {
    startByAmount(36, 10, { amount: 36, cartItems: sale().items })
    commitCurrentPart(cash)
  })
  expect(screen.getByText('Paid')).toBeVisible()
  expect(screen.getByText('-$10.00')).toBeVisible()
  change((cart) => cart.addItem(soup))
  press('Charge $36.00')
  expect(alert.mock.lastCall![1]).toMatch(/^\$10.00 has been taken/)
  act(() => alert.mock.lastCall![2]!.find(({ text }) => text === 'Same customer')!.onPress!())
  expect(alert.mock.lastCall![1]).toMatch(/\$26.00 is still due[^]*\(1 × soup\) stays in the cart/)
  change((cart) => cart.clearCart())
  change((cart) => cart.addItem(soup))
  expect(screen.getByRole('button', { name: 'Charge $10.00' })).toBeVisible()
})

test.each([
  { why: 'a discount', change: (cart: POSCart) => cart.applyDiscount(6) },
  { why: 'fewer goods', change: (cart: POSCart) => void cart.updateItemQuantity(cart.items[0]!.id, 1) },
])('what is due of a sale paid in part is what is collected, also after $why', ({ change: lower }) => {
  const { sale, change } = openCart()
  act(() => {
    startByAmount(36, 10, { amount: 36, cartItems: sale().items })
    commitCurrentPart(cash)
  })
  change(lower)
  press('Charge $26.00')
  act(() => alert.mock.lastCall![2]!.find(({ text }) => text === 'Continue')!.onPress!())
  expect(screen.getByText('Final part')).toBeVisible()
  expect(screen.getByText('$26.00')).toBeVisible()
})

test('a split that is fully paid is recorded, not collected again', () => {
  startByAmount(100, 30, another)
  commitCurrentPart(cash)
  commitCurrentPart(cash)
  useSplitPaymentStore.setState({ isRestored: true })
  openCart()
  expect(screen.getByText(/^Paid .*"amount":"70".*"pending":"split"/)).toBeVisible()
})
