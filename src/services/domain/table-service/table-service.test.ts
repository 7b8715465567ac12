import { failNext, goOffline, goOnline, openShop } from '@test/owner-session'
import { setUpTicketShop } from '@test/ticket-shop'
import { until } from '@test/until'

import { refreshTables } from '@/services/domain/cart/ticket-caches'
import { ticketService } from '@/services/domain/ticket-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import type { TableWithStatus } from '@/types/table'
import { changesBetween } from '@/utils/changes'

import { createFloor, deleteFloor, getFloors, getFloorsWithCounts, updateFloor } from './floors'
import { createTable, deleteTable, getTables, getTablesWithStatus, updateTableStatus } from './tables'

const { shop, anInput, openTicket } = setUpTicketShop()

const addLocation = (id: string) => supabase.from('pos_locations').insert({ id, name: id }).throwOnError()

beforeEach(() => addLocation(shop.locationId))

const namesOf = (rows: { name: string }[]) => rows.map(({ name }) => name)
const statuses = async () => (await getTablesWithStatus()).map(({ status }) => status)

test.each(['online', 'offline'])(
  '%s, lists hold the active rows of the location in order',
  async (network) => {
    const hall = await createFloor({ name: 'Hall' })
    await updateFloor(
      (await createFloor({ name: 'Roof' })).id,
      changesBetween({ name: 'Roof' }, { name: 'Bar' }),
    )
    await createTable({ name: 'A', sort_order: 1 })
    await createTable({ name: 'C', floor_id: hall.id })
    await updateTableStatus((await createTable({ name: 'B', floor_id: hall.id })).id, 'reserved')
    await deleteTable((await createTable({ name: 'Gone', floor_id: hall.id })).id)
    for (const name of ['T10', 'T2']) await createTable({ name, sort_order: 2 })
    await addLocation(openShop())
    await createTable({ name: 'Elsewhere' })
    openShop(shop.locationId)
    if (network === 'offline') goOffline()

    expect(await getTables()).toMatchObject([
      { name: 'B', status: 'reserved', is_active: true },
      { name: 'C', status: 'available', seats: 4, shape: 'square' },
      { name: 'A', floor_id: null },
      { name: 'T2' },
      { name: 'T10' },
    ])
    expect(namesOf(await getTables(true, hall.id))).toEqual(['B', 'C', 'Gone'])
    expect(await getFloorsWithCounts()).toMatchObject([
      { name: 'Bar', tableCount: 0 },
      { name: 'Hall', tableCount: 2 },
    ])
  },
)

test.each([403, 'hang'] as const)('the copies answer when the backend does not: %s', async (fault) => {
  await createTable({ name: 'T1' })
  await failNext(shop.userId, 'GET', 'pos_tables', fault)
  expect(namesOf(await getTables())).toEqual(['T1'])
})

test('a failed read without copies is no empty list', async () => {
  await failNext(shop.userId, 'GET', 'pos_floors')
  await expect(getFloors()).rejects.toBeDefined()
})

test('offline, a write fails and leaves nothing', async () => {
  goOffline()
  await expect(createTable({ name: 'T1' })).rejects.toBeDefined()
  expect(await getTables()).toEqual([])
})

test('only an active ticket occupies a table, whatever was set by hand', async () => {
  const reserved = await createTable({ name: 'T1', status: 'reserved' })
  const free = await createTable({ name: 'T2' })
  const { id } = await openTicket({ tableId: reserved.id })
  await openTicket({ tableId: free.id, status: 'scheduled' })
  expect(await getTablesWithStatus()).toMatchObject([
    { status: 'occupied', openTicketId: id, openTicketName: 'Table 4', openTicketTotal: 2000 },
    { status: 'available', openTicketId: null, openTicketName: null, openTicketTotal: null },
  ])
})

test('the tables that are shown follow the tickets, and the backend is not asked for them', async () => {
  const { id: tableId } = await createTable({ name: 'T1' })
  const key = queryKeys.tables.withStatus(shop.locationId)
  queryClient.setQueryData(key, await getTablesWithStatus())
  await openTicket({ tableId })
  const fetch = jest.spyOn(globalThis, 'fetch')
  refreshTables()
  await until(async () => queryClient.getQueryData<TableWithStatus[]>(key)?.[0]?.status === 'occupied')
  expect(fetch).not.toHaveBeenCalled()
})

test('two tickets at one table are both owed', async () => {
  const { id: tableId } = await createTable({ name: 'T1' })
  await openTicket({ tableId, ticketName: 'Asha' })
  await openTicket({ tableId, ticketName: 'Juma', totalAmount: 5000 })
  expect(await getTablesWithStatus()).toMatchObject([
    { status: 'occupied', openTicketName: 'Juma, Asha', openTicketTotal: 7000 },
  ])
})

test("offline, another register's ticket keeps its table; what is saved and paid here counts at once", async () => {
  const first = await createTable({ name: 'T1' })
  const second = await createTable({ name: 'T2' })
  const ticket = { table_id: first.id, location_id: shop.locationId }
  const { data } = await supabase.from('saved_orders').insert(ticket).select().single().throwOnError()
  await ticketService.fetchTicketsByStatusCacheFirst(shop.userId, 'active')

  goOffline()
  expect(await statuses()).toEqual(['occupied', 'available'])
  await ticketService.saveTicketLocalFirst(anInput({ tableId: second.id }))
  await ticketService.completePaidTicket({ ticketId: data.id, paymentId: 1, completedBy: null })
  expect(await statuses()).toEqual(['available', 'occupied'])

  // The backend has heard of neither yet.
  await goOnline()
  expect(await statuses()).toEqual(['available', 'occupied'])
})

test('the open tickets are not read a second time: a busy line carries each thing once', async () => {
  await openTicket({ tableId: (await createTable({ name: 'T1' })).id })
  const asked = jest.spyOn(globalThis, 'fetch')
  expect(await statuses()).toEqual(['occupied'])
  expect(asked.mock.calls.map(([url]) => new URL(String(url)).pathname)).toEqual(['/rest/v1/pos_tables'])
})

test.each([
  { failing: 'pos_tables', isAssigned: true },
  { failing: 'pos_floors', isAssigned: false },
])('a delete that fails at $failing leaves no table on a deleted floor', async ({ failing, isAssigned }) => {
  const { id } = await createFloor({ name: 'Hall' })
  await createTable({ name: 'T1', floor_id: id })
  await failNext(shop.userId, 'PATCH', failing)
  await expect(deleteFloor(id)).rejects.toBeDefined()
  expect(namesOf(await getFloors())).toEqual(['Hall'])
  expect(await getTables()).toMatchObject([{ floor_id: isAssigned ? id : null }])

  await deleteFloor(id)
  goOffline()
  expect(await getFloors()).toEqual([])
  expect(await getTables()).toMatchObject([{ floor_id: null, is_active: true }])
})
