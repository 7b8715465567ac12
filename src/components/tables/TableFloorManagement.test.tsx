import { holdReads } from '@test/late-answers'
import { goOffline, goOnline, failNext } from '@test/owner-session'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'
import { answerAlert } from '@test/notices'

import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { ticketService } from '@/services/domain/ticket-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

import { TableFloorManagement } from './TableFloorManagement'

let shop: Shop

beforeEach(async () => {
  shop = await signInToShop()
})
afterEach(goOnline)

const add = (table: string, row: object) => shop.add(table, { location_id: shop.locationId, ...row })
const gone = (text: string | RegExp) => waitFor(() => expect(screen.queryAllByText(text).length).toBe(0))
const findTile = (name: string | RegExp) => screen.findByRole('button', { name })
const quietly = () =>
  (['warn', 'error'] as const).forEach((method) => jest.spyOn(console, method).mockImplementation())

/** In all its three tries. */
const failNextUpdate = () =>
  Promise.all([1, 2, 3].map(() => failNext(shop.userId, 'POST', 'rpc/change_record')))

/** The empty state beneath the form has a button of the same name. */
const pressInForm = (name: string) =>
  act(async () => fireEvent.press(screen.getAllByRole('button', { name }).at(-1)!))

test('a floor plan is laid out from nothing, and shows on the board', async () => {
  await renderScreen(<TableFloorManagement />, { size: TABLET })
  await press('Manage floors & tables')
  await press('Create floor')
  await fill(/^Floor name/, '   ')
  await pressInForm('Create floor')
  await screen.findByText('Enter a floor name')
  await fill(/^Floor name/, ' Terrace ')
  await fill('Description (optional)', '  ')
  await pressInForm('Create floor')
  await screen.findByText('No tables on this floor yet. Tap + to add one.')
  const floors = await shop.read('pos_floors')
  expect(floors).toMatchObject([{ name: 'Terrace', description: null, location_id: shop.locationId }])

  await press('Add table to Terrace')
  await fill(/^Table name/, ' T1 ')
  for (let tap = 0; tap < 5; tap++) await press('Decrease seats')
  await press('Round', 'tab')
  await press('Reserved', 'tab')
  await press('Create table')
  await screen.findByText('1 table')
  expect(await shop.read('pos_tables')).toMatchObject([
    { name: 'T1', floor_id: floors[0].id, seats: 1, shape: 'round', status: 'reserved' },
  ])

  await press('Floor Plan', 'tab')
  await findTile('T1, 1 seat, Reserved')
})

test('over a slow line, a new floor and its table are there before the plan is read again', async () => {
  await renderScreen(<TableFloorManagement />, { size: TABLET })
  await press('Manage floors & tables')
  await press('Create floor')
  await fill(/^Floor name/, 'Terrace')
  const release = holdReads()
  await pressInForm('Create floor')
  await press('Add table to Terrace')
  await fill(/^Table name/, 'T1')
  await press('Create table')
  await screen.findByText('1 table')
  act(release)
})

test('a table with an open ticket is red with its sum, and free once that is paid', async () => {
  const table_id = await add('pos_tables', { name: 'T1' })
  const ticketId = await add('saved_orders', { table_id, total_amount: 27500 })
  const { router } = await renderScreen(<TableFloorManagement />)
  expect(await findTile(/^T1, 4 seats, Occupied, .*27,500/)).toHaveStyle({ borderColor: '#EF4444' })

  await press(/^T1/)
  await screen.findByText('Open order')
  expect(screen.queryAllByText('Set status').length).toBe(0)
  await press('View')
  expect(router.dismissTo).toHaveBeenCalledWith('/(auth)/(tabs)/tickets')

  await ticketService.completePaidTicket({ ticketId, paymentId: 1, completedBy: null })
  await act(() => queryClient.refetchQueries({ queryKey: queryKeys.tables.all() }))
  expect(await findTile('T1, 4 seats, Available')).toHaveStyle({ borderColor: '#22C55E' })
})

test('a table with two tickets shows what both owe, also of a ticket that another register has just saved', async () => {
  const table_id = await add('pos_tables', { name: 'T1' })
  await add('saved_orders', { table_id, ticket_name: 'Asha', total_amount: 27_500 })
  await renderScreen(<TableFloorManagement />)
  await findTile(/^T1, .*27,500/)
  await add('saved_orders', { table_id, ticket_name: 'Juma', total_amount: 10_000 })
  await press(/^T1, .*37,500/)
  for (const text of ['Asha', 'Juma', /27,500/, /10,000/]) await screen.findByText(text)
})

test('the sheet of a table tells of the guests who have sat down since it was opened', async () => {
  const table_id = await add('pos_tables', { name: 'T1' })
  await renderScreen(<TableFloorManagement />)
  await press(/^T1/)
  await screen.findByText('4 seats · Available')
  await add('saved_orders', { table_id, total_amount: 27500 })
  await act(() => queryClient.refetchQueries({ queryKey: queryKeys.tables.all() }))
  await screen.findByText('4 seats · Occupied')
  await screen.findByText('Open order')
})

test('the sum of a merged ticket has the additive tax, on the tile and in its sheet', async () => {
  await add('pos_taxes', { name: 'Levy', rate: 10, collection_method: 'additive' })
  const table_id = await add('pos_tables', { name: 'T1' })
  const saved_order_id = await add('saved_orders', { table_id, total_amount: 20_000 })
  const item_id = await add('pos_items', { name: 'Pilau' })
  await add('saved_order_items', {
    saved_order_id,
    item_id,
    quantity: 2,
    price_per_unit: 10_000,
    total_price: 20_000,
  })
  await renderScreen(<TableFloorManagement />)
  await press(/^T1, .*22,000/)
  await waitFor(() => expect(screen.getAllByText(/22,000/, { includeHiddenElements: true })).toHaveLength(2))
})

test.each([
  { table: 'pos_floors', opener: 'Add new floor', save: 'Create floor', noun: 'Floor' },
  { table: 'pos_tables', opener: 'Add table to Hall', save: 'Create table', noun: 'Table' },
])('$save, pressed again after a lost answer, stores one', async ({ table, opener, save, noun }) => {
  quietly()
  await add('pos_floors', { name: 'Hall' })
  await renderScreen(<TableFloorManagement />)
  await press('Manage', 'tab')
  await press(opener)
  await fill(new RegExp(`^${noun} name`), 'Corner')
  const send = globalThis.fetch
  const losing = jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    const answer = await send(url, init)
    if (init?.method === 'POST' && String(url).includes(table)) throw new TypeError('Network request failed')
    return answer
  })
  await press(save)
  await screen.findByText(`Failed to create ${noun.toLowerCase()}`)
  losing.mockRestore()
  await press(save)
  await screen.findByText(`${noun} created`)
  expect(await shop.read(table, { name: 'Corner' })).toHaveLength(1)
})

test('a floor narrows the tiles but not the legend; an unknown status is available, in grey', async () => {
  const floor_id = await add('pos_floors', { name: 'Hall' })
  await add('pos_floors', { name: 'Roof' })
  await add('pos_tables', { name: 'T1', floor_id, status: 'cleaning' })
  await add('pos_tables', { name: 'T2', status: 'reserved' })
  await renderScreen(<TableFloorManagement />)
  expect(await findTile('T1, 4 seats, Available')).toHaveStyle({ borderColor: '#9CA3AF' })

  await press('Unassigned, 1', 'tab')
  await gone('T1')
  await screen.findByText('T2')
  await press('Roof, 0', 'tab')
  await screen.findByText('No tables found on this floor filter.')
  for (const entry of ['Available · 1', 'Occupied · 0', 'Reserved · 1']) await screen.findByText(entry)
})

test('a status set on the board reaches a list that was read before; a failed one changes nothing', async () => {
  quietly()
  await add('pos_tables', { name: 'T1' })
  await renderScreen(<TableFloorManagement />)
  await press('Manage', 'tab')
  await findTile('Edit T1')
  await press('Floor Plan', 'tab')

  await failNextUpdate()
  await press('T1, 4 seats, Available')
  await press('Inactive')
  await screen.findByText('Failed to update table status')
  await gone('Set status')

  await press('T1, 4 seats, Available')
  await press('Reserved')
  await findTile('T1, 4 seats, Reserved')
  await press('Manage', 'tab')
  await screen.findByText('Reserved')
})

test('a failed edit keeps its entries; a stored "occupied" and too many seats are put right', async () => {
  quietly()
  await add('pos_tables', { name: 'T1', seats: 80, status: 'occupied' })
  await renderScreen(<TableFloorManagement />)
  await press('Manage', 'tab')
  await press('Edit T1')
  await press('Increase seats')
  await failNextUpdate()
  await press('Save changes')
  await screen.findByText('Failed to update table')
  await press('Save changes')
  await screen.findByText('Table updated')
  expect(await shop.read('pos_tables')).toMatchObject([{ seats: 50, status: 'available' }])
})

test('the tables of a deleted floor become unassigned, and can be deleted there', async () => {
  await add('pos_tables', { name: 'T1', floor_id: await add('pos_floors', { name: 'Hall' }) })
  await renderScreen(<TableFloorManagement />)
  await press('Manage', 'tab')
  await press('Hall, 1 table')
  await gone('T1')
  await press('Delete Hall')
  await press('Delete')
  await screen.findByText('Tables not assigned to any floor')
  await gone('Hall')
  await press('Delete T1')
  await press('Delete')
  await screen.findByText('Set up your floor plan')
})

test('deleting takes the right to delete', async () => {
  await add('pos_floors', { name: 'Hall' })
  await workAs({ pos: { read: true, update: true } })
  await renderScreen(<TableFloorManagement />)
  await press('Manage', 'tab')
  await press('Delete Hall')
  expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  expect(screen.queryAllByText('Delete floor').length).toBe(0)
})

test.each(['Floor Plan', 'Manage'])(
  '%s: offline is not shown as empty, and ends with the outage',
  async (tab) => {
    quietly()
    await add('pos_tables', { name: 'T1', floor_id: await add('pos_floors', { name: 'Hall' }) })
    goOffline()
    await renderScreen(<TableFloorManagement />)
    await press(tab, 'tab')
    await screen.findByText('You are offline')
    await act(goOnline)
    await screen.findByText('T1')
  },
)
