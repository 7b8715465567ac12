import { act, screen, waitFor } from '@testing-library/react-native'
import { Text } from 'react-native'

import { TabLayout } from '@/components/navigation/TabLayout'
import { ticketService } from '@/services/domain/ticket-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys, teamQueryKeys } from '@/services/platform/query-keys'
import { ticketSyncService } from '@/services/sync/ticket-sync-service'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useTeamStore } from '@/store/useTeamStore'
import { StartupTransitionContext, type StartupTransition } from '@/hooks/shell/useStartupTransition'
import { holdAnswers } from '@test/late-answers'
import { answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderRoutes, renderScreen } from '@test/render-screen'
import { hire, signInToShop, workAs } from '@test/shop'
import { until } from '@test/until'

import { ShiftHandOverModal } from './ShiftHandOverModal'

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
})
afterEach(() => jest.restoreAllMocks())

/** Ada is at the register with three open orders: two of her own making, one only assigned to her. */
async function adaHasOrders(role: Parameters<typeof workAs>[0] = { pos: { read: true } }) {
  const shop = await signInToShop()
  const ben = await hire('cashier', 'Ben')
  const ada = await workAs(role, 'Ada')
  const order = { user_id: shop.userId, location_id: shop.locationId, status: 'active', total_amount: 2000 }
  await shop.add('saved_orders', { ...order, ticket_name: 'Table 1', created_by: ada.id })
  await shop.add('saved_orders', { ...order, ticket_name: 'Table 2', created_by: ada.id })
  await shop.add('saved_orders', { ...order, ticket_name: 'Table 3', assigned_to: ada.id })
  return { shop, ada, ben }
}

test('after a partial failure another try moves and logs only the rest of what was chosen', async () => {
  const { shop, ada, ben } = await adaHasOrders()
  const [onComplete, onClose] = [jest.fn(), jest.fn()]
  await renderScreen(<ShiftHandOverModal visible onComplete={onComplete} onClose={onClose} />)
  await press('Hand over 3 orders')
  await screen.findByText('Choose who takes the orders.')
  await press('Ben', 'radio')
  expect(screen.queryAllByRole('radio', { name: 'Ada' })).toHaveLength(0)
  expect(screen.queryAllByText(/Handing over from|Skip/)).toHaveLength(0)
  await press(/Table 2/, 'checkbox')
  await fill('Note (optional)', ' Birthday ')

  await failNext(shop.userId, 'PATCH', 'saved_orders', 400)
  await press('Hand over 2 orders')
  await screen.findByText('1 of 2 handed over — 1 failed, please retry')
  expect(onClose).not.toHaveBeenCalled()
  await press('Hand over 1 order')
  await screen.findByText('1 order handed over to Ben')

  const logged = { assigned_to: ben.id, assigned_from: ada.id, assigned_by: ada.id, notes: 'Birthday' }
  expect(await shop.read('ticket_assignments')).toMatchObject([logged, logged])
  const moved = await shop.read('saved_orders', { assigned_to: ben.id })
  expect(moved.map(({ ticket_name }) => ticket_name).sort()).toEqual(['Table 1', 'Table 3'])
  expect([onComplete.mock.calls, onClose.mock.calls]).toEqual([[[1]], [[]]])
})

test('nobody is told of no orders before they are read', async () => {
  await adaHasOrders()
  const orders = holdAnswers('tickets_with_team_info')
  await renderScreen(<ShiftHandOverModal visible onClose={jest.fn()} />)
  await orders.whenAsked()
  expect(screen.getByRole('header', { name: /^Open orders/ })).toHaveTextContent('Open orders')
  await act(async () => orders.release())
  expect(await screen.findByRole('header', { name: 'Open orders (3)' })).toBeVisible()
})

test('who was dismissed while the sheet was open takes over nothing', async () => {
  const { shop, ben } = await adaHasOrders()
  await renderScreen(<ShiftHandOverModal visible onClose={jest.fn()} />)
  await press('Ben', 'radio')
  await shop.client.from('team_members').update({ is_active: false }).eq('id', ben.id).throwOnError()
  await press('Hand over 3 orders')
  expect((await answerAlert()).message).toBe('Ben is not on the team any more. Please choose somebody else.')
  await waitFor(() => expect(screen.queryAllByRole('radio', { name: 'Ben' }).length).toBe(0))
  expect(await shop.read('saved_orders', { assigned_to: ben.id })).toEqual([])
})

test('an order that stays with its waiter does so when another one comes in meanwhile', async () => {
  const { shop, ada } = await adaHasOrders()
  await renderScreen(<ShiftHandOverModal visible onClose={jest.fn()} />)
  await press('Ben', 'radio')
  await press(/Table 2/, 'checkbox')
  await screen.findByRole('button', { name: 'Hand over 2 orders' })
  const order = {
    location_id: shop.locationId,
    status: 'active',
    ticket_name: 'Table 4',
    assigned_to: ada.id,
  }
  await shop.add('saved_orders', order)
  await act(() => queryClient.refetchQueries({ queryKey: queryKeys.tickets.lists() }))
  expect(await screen.findByRole('checkbox', { name: /Table 4/ })).toBeChecked()
  expect(screen.getByRole('checkbox', { name: /Table 2/ })).not.toBeChecked()
})

test('a manager may choose whose orders, which clears that member as the receiver', async () => {
  await adaHasOrders('manager')
  await renderScreen(<ShiftHandOverModal visible onClose={jest.fn()} />)
  await press('Ben', 'radio')
  await press('Clear all')
  await screen.findByRole('button', { name: 'Hand over' })
  await press('Ben', 'tab')
  await screen.findByText('No open orders to hand over.')
  expect(screen.getByText('From Ben')).toBeVisible()
  await press('Ada', 'tab')
  expect(await screen.findByRole('radio', { name: 'Ben' })).not.toBeChecked()
  await screen.findByRole('button', { name: 'Hand over 3 orders' })
})

test('offline, the orders that were opened before the outage can be handed over', async () => {
  const { shop, ada, ben } = await adaHasOrders()
  await ticketService.fetchTicketsCacheFirst(shop.userId, { status: 'active' })
  goOffline()
  try {
    await renderScreen(<ShiftHandOverModal visible onClose={jest.fn()} />)
    await press('Ben', 'radio')
    await press('Hand over 3 orders')
    await screen.findByText('3 orders handed over to Ben')
    expect(await ticketService.getTicketsForTeamMember(ben.id, 'active')).toHaveLength(3)
    expect(await ticketService.getTicketsForTeamMember(ada.id, 'active')).toEqual([])
  } finally {
    await act(goOnline)
  }
})

describe('at the clock button', () => {
  const started = { loadingScreenActive: false, clockModalPending: false } as StartupTransition
  const openRegister = () =>
    renderRoutes({
      '(auth)/(tabs)/index': () => <Text>Sale</Text>,
      '(auth)/(tabs)/_layout': () => (
        <StartupTransitionContext value={started}>
          <TabLayout />
        </StartupTransitionContext>
      ),
    })
  const operatorId = () => useTeamStore.getState().currentTeamMember?.id

  test('closing the sheet leaves the member clocked in; a hand-over clocks out', async () => {
    const { ada } = await adaHasOrders()
    await openRegister()
    await press('Clock Out')
    await press('Close')
    expect(operatorId()).toBe(ada.id)
    await press('Clock Out')
    await press('Ben', 'radio')
    await press('Hand over 3 orders')
    await screen.findByText('Enter passcode')
    expect(operatorId()).toBeUndefined()
  })

  test('who closes the sheet while the orders are on their way over stays clocked in', async () => {
    const { ada } = await adaHasOrders()
    await openRegister()
    await press('Clock Out')
    await press('Ben', 'radio')
    const { whenAsked, release } = holdAnswers('saved_orders')
    await press('Hand over 3 orders')
    await act(whenAsked)
    await press('Close')
    await act(async () => release())
    await screen.findByText('3 orders handed over to Ben')
    expect(operatorId()).toBe(ada.id)
  })

  test('the sheet gives way to the idle lock', async () => {
    await adaHasOrders()
    await openRegister()
    await press('Clock Out')
    await screen.findByText('Shift Hand Over')
    act(() => usePosRuntimePolicyStore.getState().lockTerminal('idle'))
    await waitFor(() => expect(screen.queryAllByText('Shift Hand Over').length).toBe(0))
    act(() => usePosRuntimePolicyStore.getState().unlockTerminal())
  })

  test.each(['skipped', 'refused', 'unanswered'])('%s, it clocks out and hands nothing over', async (how) => {
    const { shop } = await adaHasOrders()
    // Before any ticket is read: the register would offer those that it has read.
    const send = globalThis.fetch
    if (how !== 'skipped') {
      const answer =
        how === 'refused'
          ? Promise.resolve(Response.json({ code: '42501' }, { status: 403 }))
          : new Promise<never>(() => {})
      jest
        .spyOn(globalThis, 'fetch')
        .mockImplementation((url, init) =>
          /tickets_with_team_info/.test(String(url)) ? answer : send(url, init),
        )
    }
    await openRegister()
    await press('Clock Out')
    if (how === 'skipped') await press('Skip')
    await screen.findByText('Enter passcode')
    expect(operatorId()).toBeUndefined()
    expect(await shop.read('ticket_assignments')).toEqual([])
  })

  test('over a dead line it offers the orders that this register knows', async () => {
    const { ada } = await adaHasOrders()
    await ticketService.getTicketsForTeamMember(ada.id, 'active')
    const send = globalThis.fetch
    jest
      .spyOn(globalThis, 'fetch')
      .mockImplementation((url, init) =>
        /tickets_with_team_info/.test(String(url)) ? new Promise<never>(() => {}) : send(url, init),
      )
    await openRegister()
    await press('Clock Out')
    await screen.findByText('Shift Hand Over')
    expect(operatorId()).toBe(ada.id)
  })

  test('over a dead line the orders go to another member and their waiter leaves', async () => {
    const { shop, ada, ben } = await adaHasOrders()
    await ticketService.getTicketsForTeamMember(ada.id, 'active')
    await openRegister()
    // The staff was last listed an hour ago.
    queryClient.removeQueries({ queryKey: teamQueryKeys.members() })
    const line = jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise<never>(() => {}))
    await press('Clock Out')
    await press('Ben', 'radio')
    await press('Hand over 3 orders')
    const unanswered = queryClient.isFetching({
      queryKey: queryKeys.tickets.byAssignee(ada.id, shop.locationId),
    })
    await screen.findByText('Enter passcode')
    expect(operatorId()).toBeUndefined()
    // None of this has waited until the register gave up the backend.
    expect(unanswered).toBe(1)

    line.mockRestore()
    await until(async () => {
      await ticketSyncService.syncPendingTickets()
      return (await shop.read('saved_orders', { assigned_to: ben.id })).length === 3
    })
  })
})
