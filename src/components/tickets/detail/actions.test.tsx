import { act, screen, waitFor } from '@testing-library/react-native'

import { anItem, aVariation } from '@test/catalog'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert, toasts } from '@test/notices'
import { spoilNext } from '@test/online-orders'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { refuseReads } from '@test/refused-reads'
import { press, renderScreen } from '@test/render-screen'
import { hire, workAs } from '@test/shop'
import { enterPin, expectCards, expectGone, openCard, openRestaurant } from '@test/ticket-board'
import { pressOnTop } from '@test/top-sheet'

import { invalidateRealtimeTicketQueries } from '@/services/app/feeds/tickets'
import { followPartPayments } from '@/services/app/checkout/part-paid'
import { getPendingAddItemsAuthorization } from '@/services/app/ticket-action-guard'
import type { CartStore } from '@/services/domain/cart/cart-store'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { toCartLine } from '@/services/domain/cart/ticket-lines'
import { ticketService } from '@/services/domain/ticket-service'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { CartLine } from '@/types/cart'
import type { Tax } from '@/types/tax'

import { TicketsScreen } from '../TicketsScreen'

async function openWindow(over: object = {}, other?: object) {
  const shop = await openRestaurant()
  const [manager, cashier] = [await hire('manager'), await workAs('cashier')]
  const table_id = await shop.add('pos_tables', { ...shop.here, name: 'Window' })
  const id = await shop.addTicket('Window', { table_id, ...over })
  const otherId = other && (await shop.addTicket('Door', other))
  const shown = await renderScreen(<TicketsScreen />)
  await openCard('Window')
  // Without its feeds, the list does not learn what the other register does.
  await supabase.removeAllChannels()
  await act(() => invalidateRealtimeTicketQueries())
  const changeElsewhere = (changes: object) =>
    shop.client.from('saved_orders').update(changes).eq('id', id).throwOnError()
  return { shop, manager, cashier, id, otherId, table_id, changeElsewhere, ...shown }
}

const expectPaymentSheet = () => screen.findByText('Split amount')

afterEach(async () => {
  await act(goOnline)
  act(() => {
    useTicketStore.getState().reset()
    useSplitPaymentStore.getState().reset()
  })
})

describe('completing', () => {
  test.each([
    { why: 'that a merge or split left out', total_amount: 9000 },
    { why: 'that the total holds already', total_amount: 10_620 },
  ])('an additive tax $why is charged once', async ({ total_amount }) => {
    const { cart } = await openWindow({ total_amount, discount_amount: 1000 })
    const vat = { id: 'vat', name: 'VAT', rate: 18, collection_method: 'additive', apply_to_all: true } as Tax
    act(() => cart.getState().setTaxRules(taxRulesOf([vat], [])))
    await press('Complete Ticket')
    await expectPaymentSheet()
    screen.getAllByText(/10,620/)
  })

  test('the cart gets the ticket as it is now, with its table, guest, waiter and bill count', async () => {
    const { shop, id, table_id, manager, cart, router, changeElsewhere } = await openWindow()
    const customer_id = await shop.add('customers', { user_id: shop.userId, first_name: 'Grace' })
    await shop.addLine(id, { note: 'Second round' })
    const waiter = { assigned_to: manager.id }
    await changeElsewhere({ bill_print_count: 1, total_amount: 20_000, customer_id, ...waiter })
    await press('Complete Ticket')
    await expectPaymentSheet()
    screen.getAllByText(/20,000/)
    expect(cart.getState()).toMatchObject({
      currentTicketTableId: table_id,
      currentTicketBillPrintCount: 1,
      // Charged from the cart after the sheet was closed, the sale is still the guest's.
      selectedCustomer: { id: customer_id },
      originalTicketFields: { customer_id, ...waiter },
      items: [{ ticketId: id }, { ticketId: id }],
    })
    await press('Cash')
    expect(router.replace).toHaveBeenCalledTimes(1)
  })

  test.each([
    { status: 'completed', message: 'This ticket has already been charged.' },
    { status: 'voided', message: 'This ticket has been voided.' },
  ])('a ticket that was just $status elsewhere is not charged', async ({ status, message }) => {
    const { cart, changeElsewhere } = await openWindow()
    await changeElsewhere({ status })
    await press('Complete Ticket')
    expect(await answerAlert()).toMatchObject({ message })
    expect(cart.getState().items).toEqual([])
    await screen.findByText('No open tickets')
  })

  test.each([
    { status: 'completed', message: 'This ticket has already been charged.' },
    { status: 'voided', message: 'This ticket has been voided.' },
  ])(
    'a ticket that is $status elsewhere while the payment sheet is open is not charged',
    async ({ status, message }) => {
      const { changeElsewhere } = await openWindow()
      await press('Complete Ticket')
      await screen.findByRole('button', { name: 'Cash' })
      await changeElsewhere({ status })
      await screen.findByText(message)
      expect(screen.queryAllByRole('button', { name: /^(Cash|Split amount)$/ }).length).toBe(0)
    },
  )

  test('a ticket whose total changes while the payment sheet is open is not charged', async () => {
    const { changeElsewhere } = await openWindow()
    await press('Complete Ticket')
    await screen.findByRole('button', { name: 'Cash' })
    // Round after round: the sheet compares with what it saw first, once its feed was live.
    let total_amount = 10_000
    await waitFor(async () => {
      await changeElsewhere({ total_amount: (total_amount += 500) })
      screen.getByText('Ticket changed')
    })
    expect(screen.queryAllByRole('button', { name: /^(Cash|Split amount)$/ }).length).toBe(0)
  })

  test('a ticket that gets other goods of the same price while the payment sheet is open is not charged', async () => {
    const { shop, id } = await openWindow()
    const swap = (note: string) =>
      shop.client.from('saved_order_items').update({ note }).eq('saved_order_id', id).throwOnError()
    await press('Complete Ticket')
    await expectPaymentSheet()
    let round = 0
    await waitFor(async () => {
      await swap(`Round ${++round}`)
      screen.getByText('Ticket changed')
    })
  })

  test('a split that has taken money is warned of that, and can still be finished', async () => {
    const { cart, changeElsewhere } = await openWindow()
    await press('Complete Ticket')
    await expectPaymentSheet()
    act(() => {
      const split = useSplitPaymentStore.getState()
      split.startEqual(10_000, 2, { cartItems: cart.getState().items })
      split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
    })
    let total_amount = 10_000
    await waitFor(async () => {
      await changeElsewhere({ total_amount: (total_amount += 500) })
      screen.getByText(/ Finish this payment: what was added there goes on a new ticket\.$/)
    })
    await changeElsewhere({ status: 'completed' })
    await screen.findByText('This ticket has already been charged.')
    screen.getByRole('button', { name: 'Cash' })
  })

  test('a ticket of which another register has taken a part is charged whole only when that is wanted', async () => {
    const { id, cart, shop } = await openWindow()
    const readPart = async () => (await shop.read('saved_orders', { id }))[0].part_paid
    const stop = followPartPayments()
    goOffline()
    const ctx = { amount: 10_000, cartItems: [{ ticketId: id }] as CartLine[] }
    const split = useSplitPaymentStore.getState()
    split.startEqual(10_000, 2, ctx)
    split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
    goOnline()
    await syncService.syncDataForUser(shop.userId)
    await waitFor(async () => expect(await readPart()).toBe(5000))
    stop()
    // At another register, which knows nothing of this split
    act(() => split.reset())

    await press('Complete Ticket')
    expect(await answerAlert('Cancel')).toMatchObject({
      title: 'Partly paid',
      message: expect.stringContaining('5,000'),
    })
    expect(cart.getState().items).toEqual([])
    await press('Complete Ticket')
    await answerAlert('Charge')
    await expectPaymentSheet()

    const stopAgain = followPartPayments()
    act(() => {
      split.startEqual(10_000, 2, ctx)
      split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
      split.reset()
    })
    await waitFor(async () => expect(await readPart()).toBeNull())
    stopAgain()
  })

  test('a ticket of which a part was paid here is asked for the rest', async () => {
    const { cart } = await openWindow()
    await press('Complete Ticket')
    await expectPaymentSheet()
    act(() => {
      const split = useSplitPaymentStore.getState()
      split.startByAmount(10_000, 4000, { amount: 10_000, cartItems: cart.getState().items })
      split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
    })
    await press('Close')
    await openCard('Window')
    await press('Complete Ticket')
    await screen.findByText('Final part')
    screen.getByText(/6,000/)
  })

  test('what a merge has added to a ticket that is paid in part is named before the rest is taken', async () => {
    const { id } = await openWindow({}, {})
    act(() => {
      const split = useSplitPaymentStore.getState()
      const cartItems = useTicketStore.getState().selectedTicketForDetail!.items!.map(toCartLine)
      split.startByAmount(10_000, 4000, { cartItems: cartItems.map((line) => ({ ...line, ticketId: id })) })
      split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
    })
    await press('Merge')
    await press(/^Door/, 'radio')
    await pressOnTop('Merge')
    await answerAlert('Merge')
    await screen.findByText('4x')
    await press('Complete Ticket')
    expect(await answerAlert('Continue')).toMatchObject({
      message: expect.stringMatching(
        /6,000.* is still due.*\n\nIf you continue, what was added since \(2 × Pilau \(Large\)\) goes on a new ticket\.$/s,
      ),
    })
    await screen.findByText('Final part')
  })

  test('what another register has changed since the ticket was shown is told with the sum, and nobody is asked', async () => {
    const { shop, id, changeElsewhere } = await openWindow({ discount_amount: 1000, total_amount: 9000 })
    await shop.addLine(id)
    await changeElsewhere({ discount_amount: 0, total_amount: 20_000 })
    await press('Complete Ticket')
    await expectPaymentSheet()
    const told =
      'Another register has changed "Window": 2 × Pilau (Large) more, no discount. It now comes to TZS\u00a020,000.00.'
    expect([alerts(), toasts()]).toEqual([[], [told]])
  })

  test('a ticket whose payment waits on this register is not charged', async () => {
    const { id } = await openWindow()
    jest.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Network request failed'))
    await ticketService.completePaidTicket({ ticketId: id, paymentId: 1, completedBy: null })
    await press('Complete Ticket')
    expect(await answerAlert()).toMatchObject({ message: expect.stringContaining('is waiting to sync') })
  })

  test('a backend that does not answer does not hold up the payment', async () => {
    const { shop } = await openWindow()
    await failNext(shop.userId, 'GET', 'tickets_with_team_info', 'hang')
    await press('Complete Ticket')
    await expectPaymentSheet()
  })

  test("another sale's abandoned split is not charged in the ticket's place", async () => {
    await openWindow()
    act(() => void useSplitPaymentStore.getState().startEqual(700, 2, { cartItems: [] }))
    await press('Complete Ticket')
    await expectPaymentSheet()
    screen.getAllByText(/10,000/)
    await expectGone(/350/)
  })
})

const tea = anItem({ name: 'Tea', variations: [aVariation({ price: 500, track_stock: false })] })

describe('with an order in the cart that is saved nowhere', () => {
  const names = (cart: CartStore) => cart.getState().items.map(({ name }) => name)

  test.each(['Add Items', 'Complete Ticket'])('%s asks before it is dropped', async (button) => {
    const { cart, id } = await openWindow()
    act(() => void cart.getState().addItem(tea))
    await press(button)
    expect(await answerAlert('Keep it')).toMatchObject({ title: 'Unsaved order' })
    expect(names(cart)).toEqual(['Tea'])
    await press(button)
    await answerAlert('Drop it')
    await waitFor(() => expect(cart.getState().currentTicketId).toBe(id))
    expect(names(cart)).toEqual(['Pilau'])
  })

  test("so it is with another ticket's changes; a ticket that is as it was saved gives way", async () => {
    const { cart, id, otherId } = await openWindow({}, {})
    await act(() => cart.getState().recallOrder(otherId!))
    await press('Add Items')
    await waitFor(() => expect(cart.getState().currentTicketId).toBe(id))

    await act(() => cart.getState().recallOrder(otherId!))
    act(() => void cart.getState().addItem(tea))
    await openCard('Window')
    await press('Add Items')
    expect(await answerAlert('Keep it')).toMatchObject({ message: expect.stringContaining('"Door"') })
    expect(names(cart)).toEqual(['Pilau', 'Tea'])
  })

  test('a split asks too when the cart holds a new round for that ticket', async () => {
    const { cart, id, shop } = await openWindow()
    await act(() => cart.getState().recallOrder(id))
    act(() => void cart.getState().addItem(tea))
    await press('Split')
    await press('Increase quantity')
    await pressOnTop('Split')
    await answerAlert('Keep it')
    expect(names(cart)).toEqual(['Pilau', 'Tea'])
    expect(await shop.read('saved_orders')).toHaveLength(1)
  })
})

describe('over a slow line, the waiter closes the ticket and rings up the next guests', () => {
  test.each([
    { comes: 'the leave', table: 'rpc/authorize_ticket_action' },
    { comes: 'the ticket', table: 'tickets_with_team_info' },
  ])('"Add Items" leaves their order alone when $comes', async ({ table }) => {
    const { shop, id, cart, router } = await openWindow()
    const { whenAsked, release } = holdAnswers(table)
    await press('Add Items')
    await act(whenAsked)
    await press('Close')
    act(() => void cart.getState().addItem(tea))
    await act(async () => release())
    await waitFor(async () =>
      expect(await shop.read('ticket_action_events')).toMatchObject([{ status: 'failed' }]),
    )
    expect(cart.getState()).toMatchObject({ currentTicketId: null, items: [{ name: 'Tea' }] })
    expect(router.navigate).not.toHaveBeenCalled()
    expect(alerts()).toEqual([])
    expect(getPendingAddItemsAuthorization(id)).toBeNull()
  })

  test('"Complete Ticket" tells them nothing of the one that was paid elsewhere', async () => {
    const { changeElsewhere } = await openWindow()
    await changeElsewhere({ status: 'completed' })
    const { whenAsked, release } = holdAnswers('tickets_with_team_info')
    await press('Complete Ticket')
    await act(whenAsked)
    await press('Close')
    await act(async () => release())
    await screen.findByText('No open tickets')
    expect(alerts()).toEqual([])
  })
})

test('a payment that is asked for over a slow line does not come up over what the waiter went on to', async () => {
  await openWindow()
  const { whenAsked, release } = holdAnswers('tickets_with_team_info')
  const reading = jest.spyOn(ticketService, 'findLatestTicket')
  await press('Complete Ticket')
  await act(whenAsked)
  await press('Split')
  release()
  await act(() => reading.mock.results[0]!.value)
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)))
  screen.getByText('Move items to a new ticket')
  expect(screen.queryAllByText('Split amount')).toEqual([])
})

test("items are added to a billed ticket with a manager's PIN", async () => {
  const { id, manager, cashier, cart, router } = await openWindow({ bill_print_count: 1 })
  await press('Add Items')
  await enterPin(cashier.pin_code)
  await screen.findByText('Enter a valid owner or manager PIN')
  expect(cart.getState().currentTicketId).toBeNull()
  await enterPin(manager.pin_code)
  await waitFor(() => expect(router.navigate).toHaveBeenCalledWith('/(auth)/(tabs)'))
  expect(cart.getState().currentTicketId).toBe(id)
  expect(getPendingAddItemsAuthorization(id)).not.toBeNull()
})

test('a recall that fails is recorded as failed, and leaves no approval behind', async () => {
  const { shop, id } = await openWindow()
  refuseReads('tickets_with_team_info')
  await press('Add Items')
  await answerAlert()
  expect(await answerAlert()).toEqual({ title: 'Error', message: 'Failed to load ticket for editing.' })
  await waitFor(async () =>
    expect(await shop.read('ticket_action_events')).toMatchObject([{ status: 'failed' }]),
  )
  expect(getPendingAddItemsAuthorization(id)).toBeNull()
})

test('guests who have their bills may sit and pay together: no PIN is asked for', async () => {
  const { shop, id } = await openWindow({ bill_print_count: 1 }, { bill_print_count: 1 })
  await press('Merge')
  await press(/^Door/, 'radio')
  await pressOnTop('Merge')
  await screen.findByText(/^LOC\w{3} was merged into LOC\w{3}\.$/)
  await screen.findByText('4x')
  expect(await shop.read('saved_orders', { status: 'active' })).toMatchObject([{ id, total_amount: 20_000 }])
})

test('a billed ticket is split without a PIN, and the cart lets go of its old lines', async () => {
  const { shop, id, cart } = await openWindow({ bill_print_count: 1 })
  await act(() => cart.getState().recallOrder(id))
  await press('Split')
  await press('Increase quantity')
  await pressOnTop('Split')
  await screen.findByText(/^Created \w{6}\.$/)
  await screen.findByText('1x')
  // Without a name of its own, the new part has that of its table.
  const half = { ticket_name: 'Window', total_amount: 5000 }
  expect(await shop.read('saved_orders')).toMatchObject([half, half])
  expect(cart.getState()).toMatchObject({ currentTicketId: null, items: [] })
  // The kitchen has its lines already: the new part is no arrival.
  const part = (await shop.read('saved_orders')).find((ticket) => ticket.id !== id)
  expect(useLocalTicketPrintGuardStore.getState().isLocalTicketId(String(part?.id))).toBe(true)
})

test('a split tells how much of the discount went with it', async () => {
  const { shop } = await openWindow({ discount_amount: 6000, total_amount: 4000 })
  await press('Split')
  await press('Increase quantity')
  await pressOnTop('Split')
  await screen.findByText(/^Created \w{6}\. Of the discount, .*1,000\.00 went with it\.$/)
  const sums = (await shop.read('saved_orders')).map((ticket) => [
    ticket.discount_amount,
    ticket.total_amount,
  ])
  expect(sums.sort()).toEqual([
    [1000, 4000],
    [5000, 0],
  ])
})

test('a billed ticket is voided with a reason and no PIN', async () => {
  const { shop, cashier } = await openWindow({ bill_print_count: 1 })
  await press('Void Ticket')
  await press('Duplicate ticket', 'radio')
  await pressOnTop('Void ticket')
  await expectGone('Ticket Details')
  expect(await shop.read('saved_orders')).toMatchObject([{ status: 'voided', voided_by: cashier.id }])
})

test('offline, a ticket is split and both parts are marked as waiting', async () => {
  await openWindow()
  act(goOffline)
  await press('Split')
  await press('Increase quantity')
  await pressOnTop('Split')
  await screen.findByText('OFFLINE SYNC')
  await press('Close')
  await waitFor(() => expect(screen.getAllByText('OFFLINE').length).toBe(2))
})

test.each([
  { step: 'Merge', choose: () => press(/^Door/, 'radio') },
  { step: 'Split', choose: () => press('Increase quantity') },
  { step: 'Void', choose: () => press('Duplicate ticket', 'radio') },
])('a partly paid ticket asks before: $step', async ({ step, choose }) => {
  const { shop, id, changeElsewhere } = await openWindow({}, { discount_amount: 500 })
  const [opens, confirms] = step === 'Void' ? ['Void Ticket', 'Void ticket'] : [step, step]
  await changeElsewhere({ part_paid: 4000 })
  await press(opens)
  await choose()
  await pressOnTop(confirms)
  expect(await answerAlert('Cancel')).toMatchObject({
    title: 'Partly paid',
    message: expect.stringMatching(/4,000.* on another register/),
  })
  expect(await shop.read('saved_orders', { status: 'active' })).toHaveLength(2)

  // Or on this register
  await changeElsewhere({ part_paid: null })
  const split = useSplitPaymentStore.getState()
  act(() => {
    split.startEqual(10_000, 2, { amount: 10_000, cartItems: [{ ticketId: id }] as CartLine[] })
    split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
  })
  await pressOnTop(confirms)
  if (step === 'Split') return void expect(await answerAlert('OK')).toMatchObject({ title: 'Cannot Split' })
  expect(await answerAlert(step)).toMatchObject({
    message: expect.stringMatching(/5,000.* on this register/),
  })
  if (step === 'Merge') await screen.findByText(/ Its discount of .*500\.00 has ended\.$/)
  await waitFor(async () => expect(await shop.read('saved_orders', { status: 'active' })).not.toHaveLength(2))
})

test.each([
  { elsewhere: { void_reason_code: 'merged' }, told: 'This ticket has been merged into another one.' },
  { elsewhere: { void_reason_code: 'other' }, told: 'This ticket has been voided.' },
])(
  'what another register closed cannot be voided here as if it stood: $told',
  async ({ elsewhere, told }) => {
    const { changeElsewhere } = await openWindow()
    await press('Void Ticket')
    await screen.findByText('Why are you voiding this ticket?')
    await changeElsewhere({ status: 'voided', ...elsewhere })
    await act(() => invalidateRealtimeTicketQueries())
    await screen.findByText(told)
    expect(screen.queryAllByText(/^(Why are you voiding this ticket\?|Void Ticket|Print Bill)$/).length).toBe(
      0,
    )
  },
)

test('a void that fails keeps its dialog; the next try stores the reason and who gave it', async () => {
  const { shop, cashier } = await openWindow()
  await press('Void Ticket')
  await press('Duplicate ticket', 'radio')
  spoilNext(/^POST .*\/rpc\/close_ticket/, 'refused')
  await pressOnTop('Void ticket')
  expect(await answerAlert()).toMatchObject({ message: 'Failed to update ticket status. Please try again.' })
  await pressOnTop('Void ticket')
  await expectGone('Ticket Details')
  await screen.findByText('No open tickets')
  await expectCards()
  expect(await shop.read('saved_orders')).toMatchObject([
    { status: 'voided', void_reason_code: 'duplicate_ticket', voided_by: cashier.id },
  ])
})
