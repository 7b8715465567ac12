import { act, screen, waitFor } from '@testing-library/react-native'
import { subDays } from 'date-fns/subDays'

import { assignPrinter } from '@test/assign-printer'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert } from '@test/notices'
import { payOnline, placeOnlineOrder, readOnlineSale, spoilNext } from '@test/online-orders'
import { goOffline, goOnline } from '@test/owner-session'
import { startPrinter } from '@test/printer'
import { press, renderScreen, TABLET } from '@test/render-screen'
import { hire, workAs } from '@test/shop'
import { expectCards, expectGone, openCard, openRestaurant } from '@test/ticket-board'

import { onlineOrderService } from '@/services/domain/online-order-service'
import { ticketService } from '@/services/domain/ticket-service'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import { useTicketStore } from '@/store/useTicketStore'

import { TicketsScreen } from './TicketsScreen'

const ACTIONS = ['Add Items', 'Print Bill', 'Print Ticket', 'Merge', 'Split', 'Void Ticket']
const offered = (names: string[]) => names.filter((name) => screen.queryByRole('button', { name }))

afterEach(async () => {
  await act(goOnline)
  act(() => {
    useTicketStore.getState().reset()
    useTicketDisplaySettingsStore.getState().reset()
  })
})

test.each([
  { role: 'cashier', sees: ['Other', 'Handed', 'Own'], actions: ACTIONS, completes: true },
  { role: 'staff', sees: ['Handed', 'Own'], actions: ACTIONS, completes: false },
  {
    role: { pos: { read: true } },
    sees: ['Handed', 'Own'],
    actions: ['Print Bill', 'Print Ticket'],
    completes: false,
  },
] as const)('the role $role has its tickets and its buttons', async ({ role, sees, actions, completes }) => {
  const shop = await openRestaurant()
  const [other, me] = [await hire('staff', 'Ben'), await workAs(role)]
  await shop.addTicket('Own', { created_by: me.id })
  await shop.addTicket('Handed', { created_by: other.id, assigned_to: me.id })
  await shop.addTicket('Other', { created_by: other.id })
  await renderScreen(<TicketsScreen />)

  await expectCards(...sees)
  await openCard('Own')
  expect(offered(ACTIONS)).toEqual(actions)
  await press('Complete Ticket')
  await screen.findByText(completes ? 'Split amount' : "You don't have permission to complete tickets.")
})

test('a ticket that goes by its guest tells its table too', async () => {
  const shop = await openRestaurant()
  await workAs('manager')
  const customer_id = await shop.add('customers', { user_id: shop.userId, first_name: 'Grace' })
  await shop.addTicket('Window', { customer_id })
  await renderScreen(<TicketsScreen />)
  await screen.findByText('Window')
  await openCard('Grace')
  expect(screen.getAllByText('Window', { includeHiddenElements: true })).toHaveLength(2)
})

test('the next operator does not inherit an open detail', async () => {
  const shop = await openRestaurant()
  await shop.addTicket('Window')
  await renderScreen(<TicketsScreen />)
  await openCard('Window')
  screen.getByText('Ticket Details')
  await act(() => workAs('staff'))
  await expectGone('Ticket Details')
})

test('the next operator sees every open ticket, whatever the one before has filtered', async () => {
  const shop = await openRestaurant()
  const ada = await workAs('manager', 'Ada')
  await shop.addTicket('Window', { created_by: ada.id })
  await shop.addTicket('Door')
  await renderScreen(<TicketsScreen />)
  await press('Tickets Menu')
  await press('Ada', 'radio')
  await expectCards('Window')
  await act(() => workAs('manager', 'Ben'))
  await screen.findByRole('button', { name: /^Door, / })
})

test('period, member and department narrow the board', async () => {
  const shop = await openRestaurant()
  const [ben] = [await hire('staff', 'Ben'), await workAs('manager')]
  const yesterday = subDays(new Date(), 1).toISOString()
  await shop.addTicket('Late', { created_at: yesterday })
  await shop.addTicket('Paid', { created_at: yesterday, status: 'completed' })
  await shop.addLine(await shop.addTicket('Mixed', { created_by: ben.id }), {
    item_id: null,
    variation_id: null,
  })
  await shop.addTicket('Bar', { assigned_to: ben.id }, { item_id: null, variation_id: null })
  await renderScreen(<TicketsScreen />, { size: TABLET })
  // Its guests have been sitting there since before midnight.
  await expectCards('Bar', 'Mixed', 'Late')

  await press('Tickets Menu')
  await press('Keep sidebar open', 'switch')
  await press('Close')
  await press('Yesterday', 'radio')
  await expectCards('Late')
  await press('Completed', 'tab')
  await expectCards('Paid')
  await press('Today', 'radio')
  await expectCards()
  await expectGone(/^Others may be hidden/)
  await press('Weekly', 'radio')
  await expectCards('Paid')
  await press('3 Open', 'tab')
  await expectCards('Bar', 'Mixed', 'Late')
  await press('Ben', 'radio')
  await expectCards('Mixed')
  await press('Completed', 'tab')
  await screen.findByText(/^Others may be hidden/)
  await press('3 Open', 'tab')
  await press('All team members', 'radio')
  await press('Tickets Menu')
  await expectGone('Weekly')

  act(() => void useTicketDisplaySettingsStore.getState().setDepartmentFilterIds([shop.departmentId]))
  await expectCards('Mixed', 'Late')
  await openCard('Mixed')
  screen.getByText('Order Items (1)')
  // On the card and in the detail: both show the total of all lines.
  expect(
    screen.getAllByText('1 item of other departments not shown', { includeHiddenElements: true }),
  ).toHaveLength(2)
})

test('a department is shown what its categories hold', async () => {
  const shop = await openRestaurant()
  const { departmentId: department_id, here } = shop
  const category_id = await shop.add('pos_categories', { ...here, name: 'Burgers', department_id })
  const item_id = await shop.add('pos_items', { ...here, name: 'Burger', price: 5000, category_id })
  await shop.addTicket('Counter', {}, { item_id, variation_id: null })
  useTicketDisplaySettingsStore.getState().setDepartmentFilterIds([department_id])
  await renderScreen(<TicketsScreen />)
  await expectCards('Counter')
})

test('a cook who may only look ticks a line off its card; a tick that is refused is taken back', async () => {
  const shop = await openRestaurant()
  const cook = await workAs({ pos: { read: true } })
  const saved_order_id = await shop.addTicket('Window', { assigned_to: cook.id })
  await renderScreen(<TicketsScreen />)
  const line = '2 Pilau (Large)'
  await press(line, 'checkbox')
  await waitFor(async () =>
    expect(await shop.read('saved_order_items', { saved_order_id })).toMatchObject([{ status: 'completed' }]),
  )

  spoilNext(/^PATCH .*\/saved_order_items\?/, 'refused')
  await press(line, 'checkbox')
  expect(await answerAlert()).toEqual({
    title: 'Error',
    message: 'Failed to update item status. Please try again.',
  })
  await screen.findByRole('checkbox', { name: line, checked: true })
  expect(alerts()).toEqual([])
})

test("a ticket's lines stop being new three minutes after it was looked at", async () => {
  const shop = await openRestaurant()
  const seen = await shop.addTicket('Seen', {}, { is_new: true })
  await shop.addTicket('Next', {}, { is_new: true })
  await renderScreen(<TicketsScreen />)
  const timers = jest.spyOn(globalThis, 'setTimeout')
  await openCard('Seen')
  await press('Close')
  await openCard('Next')

  act(() => timers.mock.calls.find(([, ms]) => ms === 180_000)![0]())
  await waitFor(async () =>
    expect(await shop.read('saved_order_items', { is_new: false })).toMatchObject([{ saved_order_id: seen }]),
  )
  // The other ticket's card, and its detail.
  await waitFor(() => expect(screen.getAllByText('NEW', { includeHiddenElements: true }).length).toBe(2))
})

test('offline the tickets stay, the payment sheet too, and the online orders say why they are missing', async () => {
  const shop = await openRestaurant()
  await shop.addTicket('Window', { created_at: subDays(new Date(), 1).toISOString() })
  await renderScreen(<TicketsScreen />)
  await openCard('Window')
  await press('Complete Ticket')
  await press('Split amount')
  act(goOffline)
  await screen.findByText('Window', { includeHiddenElements: true })
  await press('Go back')
  await press('Close')
  await expectCards('Window')
  await press('0 Online', 'tab')
  await screen.findByText('You are offline')
})

test('over a slow line the open tickets are there before the backend answers: a guest wants to pay', async () => {
  const shop = await openRestaurant()
  await shop.addTicket('Window')
  await ticketService.fetchTicketsCacheFirst(shop.userId, { status: 'active' })
  await shop.addTicket('Door', { created_at: subDays(new Date(), 1).toISOString() })
  const atStart = holdAnswers('tickets_with_team_info')
  await renderScreen(<TicketsScreen />)
  await atStart.whenAsked()
  await expectCards('Window')
  const answer = [...queryKeys.tickets.byStatus('active', shop.locationId), null, null, shop.userId, true]
  expect(queryClient.getQueryData(answer)).toBeUndefined()
  atStart.release()
  await expectCards('Window', 'Door')
  expect(queryClient.getQueryData(answer)).toHaveLength(2)

  act(() => reportNetworkState({ isConnected: true, isInternetReachable: false }))
  await expectCards('Window', 'Door')
  const afterOutage = holdAnswers('tickets_with_team_info')
  act(() => reportNetworkState({ isConnected: true, isInternetReachable: true }))
  await afterOutage.whenAsked()
  expect(screen.queryByText('Loading tickets...')).toBeNull()
  await expectCards('Window', 'Door')
  afterOutage.release()
})

describe('an online order', () => {
  const BUTTONS = ['Acknowledge', 'Fulfill', 'Cancel', 'Convert To Ticket']

  async function openOrder(prepare?: (orderId: string) => PromiseLike<unknown>) {
    const shop = await openRestaurant()
    const { id } = await placeOnlineOrder(shop.userId, shop.ware, { delivery_address: 'Ocean Road 4' })
    await prepare?.(id)
    await renderScreen(<TicketsScreen />)
    await press('1 Online', 'tab')
    await openCard('Fatma')
    return { id }
  }

  test('offers what its status allows, and keeps its status when the change fails', async () => {
    const { id } = await openOrder()
    screen.getByText(`Order ID: ONL${id.slice(0, 4).toUpperCase()}`)
    await expectGone(/^Address/)
    expect(offered(BUTTONS)).toEqual(BUTTONS)

    spoilNext(/^PATCH .*\/menu_order_inquiries\?/, 'refused')
    await press('Acknowledge')
    expect(await answerAlert()).toMatchObject({ message: 'Failed to update online order status.' })
    await press('Acknowledge')
    expect(await answerAlert()).toMatchObject({ message: 'Order marked as acknowledged.' })
    expect(offered(BUTTONS)).toEqual(BUTTONS.slice(1))
    await press('Cancel')
    await answerAlert('Keep order')
    expect(await readOnlineSale(id)).toMatchObject({ status: 'ACKNOWLEDGED' })
    await press('Cancel')
    await answerAlert('Cancel order')
    await screen.findByText('Status: Cancelled')
    expect(offered(BUTTONS)).toEqual([])
    expect(await readOnlineSale(id)).toMatchObject({ status: 'CANCELLED', tickets: [] })
  })

  test('that somebody takes while it is open says so at once', async () => {
    const { id } = await openOrder()
    await onlineOrderService.updateOnlineOrderStatus(id, 'FULFILLED')
    await screen.findByText('This order was marked as fulfilled meanwhile.')
    screen.getByText('Status: Fulfilled')
    expect(offered(BUTTONS)).toEqual(['Convert To Ticket'])
  })

  test('says that it is not paid until the guest has paid', async () => {
    const { id } = await openOrder()
    screen.getByText('Not paid online')
    await payOnline(id, {})
    await expectGone('Not paid online')
  })

  test('that was cancelled a moment ago is not converted, and the first try says why', async () => {
    const { id } = await openOrder()
    jest.spyOn(console, 'error').mockImplementation()
    const send = globalThis.fetch
    const reads: unknown[] = []
    jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
      const isRead = request?.method === 'GET' && String(url).includes(`&id=eq.${id}`)
      if (isRead && reads.push(url) === 1) await onlineOrderService.updateOnlineOrderStatus(id, 'CANCELLED')
      return send(url, request)
    })
    await press('Convert To Ticket')
    expect(await answerAlert()).toEqual({
      title: 'Order not converted',
      message: 'Online order was cancelled.',
    })
    expect(reads).toHaveLength(1)
    await screen.findByText('Status: Cancelled')
    expect(offered(BUTTONS)).toEqual([])
  })

  test('that waited for hours says when it was placed, once on its card and once on its sheet', async () => {
    const shop = await openRestaurant()
    const created_at = new Date(Date.now() - 14 * 3_600_000).toISOString()
    await placeOnlineOrder(shop.userId, shop.ware, { created_at })
    await renderScreen(<TicketsScreen />)
    await press('1 Online', 'tab')
    await screen.findByText(/^Placed \w{3} \d+, \d\d:\d\d/)
    await openCard('Fatma')
    expect(screen.getAllByText(/^Placed/, { includeHiddenElements: true })).toHaveLength(2)
  })

  test('that was cancelled elsewhere is not taken up again by a list that is older', async () => {
    const { id } = await openOrder()
    await onlineOrderService.updateOnlineOrderStatus(id, 'CANCELLED')
    await press('Acknowledge')
    expect(await answerAlert()).toEqual({
      title: 'Order not changed',
      message: 'It was marked as cancelled by somebody else meanwhile.',
    })
    await screen.findByText('Status: Cancelled')
    expect(await readOnlineSale(id)).toMatchObject({ status: 'CANCELLED' })
  })

  test.each(['NEW', 'ACKNOWLEDGED'] as const)(
    'that is %s, and that somebody converts by hand, reaches the kitchen, once',
    async (status) => {
      const printer = await startPrinter()
      await assignPrinter(printer.record)
      await openOrder((id) => onlineOrderService.updateOnlineOrderStatus(id, status))
      for (const time of ['new', 'again']) {
        if (time === 'again') {
          await openCard('Fatma')
          await screen.findByText('Status: Fulfilled')
        }
        await press('Convert To Ticket')
        expect(await answerAlert()).toMatchObject({ title: 'Ticket created' })
        await waitFor(() => expect(printer.jobs).toHaveLength(1))
      }
      expect(printer.jobs[0]).toContain('Fatma')
      await printer.switchOff()
    },
  )

  test.each([
    { why: "after the register's own try was cut off", isAtOnce: false },
    { why: 'during a try of the register that is cut off', isAtOnce: true },
  ])('that the staff convert $why reaches the kitchen', async ({ isAtOnce }) => {
    const printer = await startPrinter()
    await assignPrinter(printer.record)
    const shop = await openRestaurant()
    const { id } = await placeOnlineOrder(shop.userId, shop.ware)
    const [order] = await onlineOrderService.getOnlineOrders(shop.userId)
    let cutOff = () => {}
    const isCutOff = new Promise<void>((resolve) => (cutOff = resolve))
    spoilNext(/save_online_sale/, 'lost', () => isCutOff)
    const byItself = { businessOwnerId: shop.userId, isAutomatic: true }
    const failed = expect(onlineOrderService.convertOnlineOrderToTicket(order!, byItself)).rejects.toThrow()
    await waitFor(async () => expect(await readOnlineSale(id)).toMatchObject({ status: 'ACKNOWLEDGED' }))
    if (!isAtOnce) {
      cutOff()
      await failed
    }

    await renderScreen(<TicketsScreen />)
    await press('1 Online', 'tab')
    await openCard('Fatma')
    screen.getByText('Status: Acknowledged')
    await press('Convert To Ticket')
    cutOff()
    await failed
    expect(await answerAlert()).toMatchObject({ title: 'Ticket created' })
    await waitFor(() => expect(printer.jobs).toHaveLength(1))
    await printer.switchOff()
  })

  test('over a slow line, the end of a conversion names its order and leaves that of another guest open', async () => {
    const shop = await openRestaurant()
    for (const customer_name of ['Fatma', 'Rashid'])
      await placeOnlineOrder(shop.userId, shop.ware, { customer_name })
    await renderScreen(<TicketsScreen />)
    await press('2 Online', 'tab')
    await openCard('Fatma')
    const { whenAsked, release } = holdAnswers('menu_order_inquiries')
    await press('Convert To Ticket')
    await act(whenAsked)
    await press('Close')
    await openCard('Rashid')
    await act(async () => release())
    expect((await answerAlert()).message).toMatch(/^Fatma: Online order converted to ticket ONL/)
    screen.getByText('Order ID:', { exact: false })
  })

  test('warns of a failed payment, and becomes a completed ticket when the staff say so', async () => {
    const { id } = await openOrder((orderId) => payOnline(orderId, { status: 'failed' }))
    screen.getByText(/^The online payment for this order has failed/)
    await press('Convert To Ticket')
    const message = `Online order converted to ticket ONL${id.slice(0, 3).toUpperCase()}.`
    expect(await answerAlert()).toEqual({ title: 'Ticket created', message })
    await press('Completed', 'tab')
    await press(/, ONL\w{3}$/)
    screen.getByText('No actions available for a completed ticket.')
    expect(offered(['Complete Ticket', ...ACTIONS])).toEqual([])
  })
})
