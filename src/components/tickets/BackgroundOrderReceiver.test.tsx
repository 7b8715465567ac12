import { type Shop, signInToShop, workAs } from '@test/shop'

import { randomUUID } from 'node:crypto'

import { act, screen, waitFor } from '@testing-library/react-native'

import { assignPrinter } from '@test/assign-printer'
import { payOnline, placeOnlineOrder, readOnlineSale } from '@test/online-orders'
import { goOffline, goOnline } from '@test/owner-session'
import { startPrinter, type TestPrinter } from '@test/printer'
import { renderScreen } from '@test/render-screen'

import { Label } from '@/components/ui/Label'
import { useOnlineOrders } from '@/hooks/queries/useOnlineOrders'
import { useTicketsByStatus } from '@/hooks/queries/useTickets'
import { noteOwnRound } from '@/services/domain/printing/own-rounds'
import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { notificationState } from '@/services/platform/device/notifications.node'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { BackgroundOrderReceiver } from './BackgroundOrderReceiver'

let shop: Shop
let kitchen: TestPrinter
let ware: { itemId: string; variationId: string }

beforeEach(async () => {
  shop = await signInToShop()
  const itemId = await shop.add('pos_items', { name: 'Burger' })
  ware = { itemId, variationId: await shop.add('pos_variations', { item_id: itemId, name: 'Large' }) }
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  useTicketDisplaySettingsStore.getState().setAutoPrintReceivedTickets(true)
  notificationState.shown = []
})
afterEach(async () => {
  await act(goOnline)
  await kitchen.switchOff()
})

function Counts() {
  const [tickets, orders] = [useTicketsByStatus('active'), useOnlineOrders()]
  return <Label>{`${tickets.data?.length} tickets, ${orders.data?.length} orders`}</Label>
}

/** What is ordered from now on is new to this register. */
const untilItListens = () =>
  waitFor(async () => {
    const { id } = useLocationStore.getState().currentLocation!
    const position = executeSelectQuery('SELECT * FROM read_rounds WHERE location_id = ?', [id])
    expect(await position).toHaveLength(1)
  })

async function open() {
  await renderScreen(
    <>
      <BackgroundOrderReceiver />
      <Counts />
    </>,
  )
  if (useTicketDisplaySettingsStore.getState().autoPrintReceivedTickets) await untilItListens()
}

const announced = () => notificationState.shown.map(({ body }) => body).sort()

function saveElsewhere(ticket: object, quantities = [2], p_change_id: string = randomUUID()) {
  const p_ticket = { id: randomUUID(), location_id: shop.locationId, ...ticket }
  const p_items = quantities.map((quantity) => ({
    id: randomUUID(),
    item_id: ware.itemId,
    variation_id: ware.variationId,
    quantity,
    total_price: 500 * quantity,
    modifiers: [{ option_id: 'onions', name: 'No onions', type: 'modifier' }],
  }))
  return shop.client.rpc('save_ticket_with_items', { p_ticket, p_items, p_change_id }).throwOnError()
}

/** What another register does to the lines of a ticket. Answers null for those that it takes off. */
async function changeElsewhere(
  id: string,
  change: (line: { id: string; quantity: number }) => object | null,
) {
  const loaded = await shop.read('saved_order_items', { saved_order_id: id })
  const p_items = loaded.flatMap((line) => {
    const changed = change(line as never)
    return changed ? [{ ...line, ...changed }] : []
  })
  const p_ticket = { id, location_id: shop.locationId }
  const save = { p_ticket, p_items: p_items as never, p_loaded: loaded as never }
  await shop.client.rpc('save_ticket_with_items', save).throwOnError()
}

test('tickets of other registers are announced and printed, once; those from before and from here are not', async () => {
  await saveElsewhere({ ticket_name: 'Before' })
  await open()
  await screen.findByText('1 tickets, 0 orders')

  const [own, ownChange] = [randomUUID(), randomUUID()]
  useLocalTicketPrintGuardStore.getState().addLocalTicketId(own)
  noteOwnRound(ownChange)
  await saveElsewhere({ id: own, ticket_name: 'Own' }, [2], ownChange)
  await saveElsewhere({ ticket_name: 'Late', created_at: new Date(Date.now() - 360_000) })
  await saveElsewhere({ ticket_name: 'Web', ticket_source: 'online' })
  await saveElsewhere({ id: `1a2b3c4d${randomUUID().slice(8)}` }, [])
  await screen.findByText('5 tickets, 0 orders')
  // Of a location named "Only Burgers".
  await saveElsewhere({
    ticket_name: 'Patio',
    ticket_code: 'ONL123',
    created_at: new Date(Date.now() - 240_000),
  })

  await waitFor(() => expect(kitchen.jobs).toHaveLength(1))
  await waitFor(() =>
    expect(announced()).toEqual([
      'Late - 1 item',
      'Order #1A2B3C - 0 items',
      'Patio - 1 item',
      'Web - 1 item',
    ]),
  )
  expect(kitchen.jobs[0]).toMatch(/Patio[^]*2 x Burger \(Large\)(?! \()[^]*No onions/)
  expect(notificationState.shown.at(-1)?.data).toMatchObject({ source: 'saved-ticket' })
})

test('a second round is printed, without the first, and not under the name of whoever has opened the ticket', async () => {
  const { id: created_by } = await workAs('cashier', 'Ada')
  await open()
  await screen.findByText('0 tickets, 0 orders')
  const id = randomUUID()
  await saveElsewhere({ id, ticket_name: 'Patio', created_by })
  await waitFor(() => expect(kitchen.jobs).toHaveLength(1))

  await changeElsewhere(id, () => ({ quantity: 5 }))
  await waitFor(() => expect(kitchen.jobs).toHaveLength(2))
  expect(kitchen.jobs[1]).toMatch(/REPRINT[^]*Patio[^]*3 x Burger/)
  expect(kitchen.jobs.map((job) => job.includes('Ada'))).toEqual([true, false])
})

test('the till tells of a dish that a phone has noted or taken off, once', async () => {
  await open()
  await screen.findByText('0 tickets, 0 orders')
  const id = randomUUID()
  await saveElsewhere({ id, ticket_name: 'Patio' }, [2, 3, 1, 1])
  await waitFor(() => expect(kitchen.jobs).toHaveLength(1))
  await changeElsewhere(id, ({ quantity }) => (quantity === 2 ? { note: 'NO PEANUTS' } : {}))
  await screen.findByText(
    'Tell the kitchen what has changed on "Patio": 2 x Burger (Large): No onions, NO PEANUTS.',
  )
  await changeElsewhere(id, ({ quantity }) => (quantity === 3 ? { quantity: 2 } : {}))
  await screen.findByText('Tell the kitchen what has changed on "Patio": 1 x Burger (Large) less.')
  await changeElsewhere(id, ({ quantity }) => (quantity === 1 ? null : {}))
  await screen.findByText('Tell the kitchen what has changed on "Patio": 2 x Burger (Large) less.')

  await saveElsewhere({ ticket_name: 'Hall' })
  await waitFor(() => expect(kitchen.jobs).toHaveLength(2))
  expect(announced().filter((text) => text?.startsWith('Tell the kitchen'))).toHaveLength(3)
})

test('a waiter who comes back to the till brings back no older list: the kitchen would cook again', async () => {
  const ada = await workAs('cashier', 'Ada')
  await open()
  await screen.findByText('0 tickets, 0 orders')
  const id = randomUUID()
  await saveElsewhere({ id, ticket_name: 'Patio' })
  await waitFor(() => expect(kitchen.jobs).toHaveLength(1))
  await act(() => workAs('cashier', 'Ben'))
  await changeElsewhere(id, () => ({ quantity: 3, note: 'NO PEANUTS' }))
  await waitFor(() => expect(kitchen.jobs).toHaveLength(2))

  await act(() => clockInWithPin(ada.pin_code))
  await saveElsewhere({ ticket_name: 'Hall' })
  await waitFor(() => expect(kitchen.jobs.at(-1)).toContain('Hall'))
  expect(kitchen.jobs).toHaveLength(3)
  expect(announced().filter((text) => text?.startsWith('Tell the kitchen'))).toHaveLength(1)
})

test('a ticket that is paid as soon as it is opened is printed; what was paid before is not', async () => {
  await saveElsewhere({ ticket_name: 'Before', status: 'completed' })
  await open()
  await screen.findByText('0 tickets, 0 orders')
  await saveElsewhere({ ticket_name: 'To go', status: 'completed' })
  await waitFor(() => expect(kitchen.jobs).toEqual([expect.stringMatching(/To go[^]*2 x Burger/)]))
  await saveElsewhere({ ticket_name: 'Patio' })
  await waitFor(() => expect(kitchen.jobs).toEqual([expect.anything(), expect.stringContaining('Patio')]))
})

test('a register whose clock is fast prints what comes right after printing was switched on', async () => {
  const { now } = Date
  jest.spyOn(Date, 'now').mockImplementation(() => now() + 1_200_000)
  await open()
  await screen.findByText('0 tickets, 0 orders')
  await saveElsewhere({ ticket_name: 'Patio' })
  await waitFor(() => expect(kitchen.jobs).toEqual([expect.stringContaining('Patio')]))
})

test('what was ordered while the register was offline is printed, what was split off and merged meanwhile is not', async () => {
  await open()
  await screen.findByText('0 tickets, 0 orders')
  const [patio, bar, dock] = [randomUUID(), randomUUID(), randomUUID()]
  await saveElsewhere({ id: patio, ticket_name: 'Patio' })
  await saveElsewhere({ id: dock, ticket_name: 'Dock' })
  await waitFor(() => expect(kitchen.jobs).toHaveLength(2))
  await screen.findByText('2 tickets, 0 orders')

  act(goOffline)
  await screen.findByText('2 tickets, 0 orders')
  jest.restoreAllMocks()
  const [line] = await shop.read('saved_order_items', { saved_order_id: patio })
  await shop.client
    .rpc('split_ticket', {
      p_ticket_id: patio,
      p_new_ticket_id: bar,
      p_new_ticket_name: 'Bar',
      p_moves: [{ id: line.id, quantity: 1 }],
    })
    .throwOnError()
  await shop.client.rpc('merge_tickets', { p_target_id: bar, p_source_id: dock }).throwOnError()
  await saveElsewhere({ ticket_name: 'Hall' }, [1])
  await act(goOnline)
  await screen.findByText('3 tickets, 0 orders')
  await waitFor(() => expect(kitchen.jobs.slice(2)).toEqual([expect.stringMatching(/Hall[^]*1 x Burger/)]))
})

test('a ticket that comes while the kitchen has no printer is printed by the next one', async () => {
  jest.spyOn(console, 'error').mockImplementation()
  const { profiles, assignPrinter: assign } = usePrinterProfilesStore.getState()
  for (const { id } of profiles) assign(id, null)
  await open()
  await screen.findByText('0 tickets, 0 orders')
  await saveElsewhere({ ticket_name: 'Patio' })
  await screen.findByText('Not printed yet: ticket "Patio" (Kitchen). No printer is assigned.')

  await assignPrinter(kitchen.record)
  await waitFor(() => expect(kitchen.jobs).toEqual([expect.stringContaining('Patio')]))
})

test('what came while printing was off, or was open at another location, is no arrival', async () => {
  const { setAutoPrintReceivedTickets } = useTicketDisplaySettingsStore.getState()
  setAutoPrintReceivedTickets(false)
  const id = await shop.add('pos_locations', { name: 'Harbour' })
  for (const ticket_name of ['Dock', 'Pier']) await saveElsewhere({ ticket_name, location_id: id })
  await open()
  await screen.findByText('0 tickets, 0 orders')
  await saveElsewhere({ ticket_name: 'Quiet' })
  await screen.findByText('1 tickets, 0 orders')

  act(() => void setAutoPrintReceivedTickets(true))
  act(() => void useLocationStore.setState({ currentLocation: { ...shop.location, id } }))
  await screen.findByText('2 tickets, 0 orders')
  await untilItListens()
  await saveElsewhere({ ticket_name: 'Ferry', location_id: id })

  await waitFor(() => expect(announced()).toEqual(['Ferry - 1 item', 'Quiet - 1 item']))
  await waitFor(() => expect(kitchen.jobs).toEqual([expect.stringContaining('Ferry')]))
})

test('an online order becomes a printed sale by itself, also one that was placed while the register was offline', async () => {
  await open()
  await screen.findByText('0 tickets, 0 orders')
  const { id } = await placeOnlineOrder(shop.userId, ware)
  await waitFor(() => expect(kitchen.jobs).toHaveLength(1))
  expect(await readOnlineSale(id)).toMatchObject({ status: 'FULFILLED', tickets: [{}], payments: [{}] })

  act(goOffline)
  await screen.findByText('0 tickets, 0 orders')
  jest.restoreAllMocks()
  await placeOnlineOrder(shop.userId, ware, { customer_name: 'Juma' })
  await act(goOnline)
  await waitFor(() => expect(kitchen.jobs).toHaveLength(2))
  await waitFor(() => expect(announced()).toEqual(['Fatma: 2x Soda', 'Juma: 2x Soda']))
})

test.each([
  { guest: 'pays at the counter', isPaid: false },
  { guest: 'has paid', isPaid: true },
])(
  'an online order that a phone without a printer has taken comes out of the till: $guest',
  async ({ isPaid }) => {
    await open()
    await screen.findByText('0 tickets, 0 orders')
    const order = { ...ware, name: 'Burger', quantity: 2, unitPrice: 1000 }
    const { id } = await placeOnlineOrder(shop.userId, ware, {
      status: 'ACKNOWLEDGED',
      customer_notes: 'Ring twice',
      line_items: [order],
    })
    if (isPaid) await payOnline(id, {})
    const p_ticket = { id, location_id: shop.locationId, ticket_source: 'online', status: 'completed' }
    const p_payment = {
      client_txn_id: id,
      amount: 2000,
      api_source: 'ONLINE_MENU',
      payment_status: 'completed',
    }
    const p_lines = [
      { ...ware, id: randomUUID(), item_id: ware.itemId, variation_id: ware.variationId, quantity: 2 },
    ]
    const sale = { p_payment, p_ticket: { ...p_ticket, is_unprinted: true }, p_lines }
    await shop.client.rpc('save_online_sale', sale).throwOnError()
    await waitFor(() =>
      expect(kitchen.jobs).toEqual([expect.stringMatching(/ONLINE ORDER[^]*Fatma[^]*Ring twice[^]*Burger/)]),
    )
    expect(kitchen.jobs[0]!.includes('Not paid online')).toBe(!isPaid)
  },
)

test('the staff are told of an order that no printer took', async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  const { profiles, toggleEnabled } = usePrinterProfilesStore.getState()
  for (const { id } of profiles) toggleEnabled(id, false)
  const { id } = await placeOnlineOrder(shop.userId, ware)
  await open()

  await screen.findByText('Online order not printed. Tell the kitchen of the order of Fatma.')
  const notices = () => shop.read('user_notifications', { title: 'Online order not printed' })
  await waitFor(async () => expect(await notices()).toHaveLength(1))
  expect(await readOnlineSale(id)).toMatchObject({ status: 'FULFILLED', tickets: [{}], payments: [{}] })
})
