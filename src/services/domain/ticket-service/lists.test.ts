import { changeElsewhere, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { failNext, goOffline } from '@test/owner-session'
import { until } from '@test/until'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'

import { clearTicketCompletionPending, markTicketCompletionPending } from './completion-pending'
import { ticketService } from './index'

const { shop, aLine, anInput, openTicket, list, listIds, addMember } = setUpTicketShop()

/** Tickets of another register: this one has not seen them. */
async function openElsewhere(count: number, linesEach = 1) {
  const tickets = Array.from({ length: count }, () => ({ id: randomUUID(), location_id: shop.locationId }))
  const lines = tickets.flatMap(({ id }) =>
    Array.from({ length: linesEach }, (_, index) => ({ saved_order_id: id, quantity: index + 1 })),
  )
  await supabase.from('saved_orders').insert(tickets).throwOnError()
  await supabase.from('saved_order_items').insert(lines).throwOnError()
  return tickets.map(({ id }) => id)
}

test('200 tickets come with all their 2,200 lines in order, in one request: nothing moves in between; they stay offline', async () => {
  await openElsewhere(200, 11)
  const requests = jest.spyOn(globalThis, 'fetch')
  const quantities = async () => (await list()).map(({ items }) => items.map((line) => line.quantity))
  const whole = Array(200).fill([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11])
  expect(await quantities()).toEqual(whole)
  expect(requests).toHaveBeenCalledTimes(1)
  goOffline()
  expect(await quantities()).toEqual(whole)
})

test('a list that cannot be read is not cached, and the cache stands in for it', async () => {
  const [unseen] = await openElsewhere(1)
  await failNext(shop.userId, 'GET', 'tickets_with_team_info')
  await expect(list()).rejects.toBeDefined()
  const { id } = await openTicket()
  await failNext(shop.userId, 'GET', 'tickets_with_team_info')
  expect(await list()).toMatchObject([{ id, itemCount: 1 }])
  expect(await ticketService.getLocalTicketOrigin(unseen!)).toBe('missing')
})

test('a ticket is listed once, as it was changed here, until the backend has closed it', async () => {
  const [renamed, closed] = [await openTicket({ createdAt: '2026-01-01T00:00:00Z' }), await openTicket()]
  await ticketService.updateTicketLocalFirst({ ...renamed, ticketName: 'Bar' })
  expect(await list()).toMatchObject([{ id: closed.id }, { id: renamed.id, ticket_name: 'Bar' }])
  await changeElsewhere(closed.id, { status: 'completed' })
  await list()
  goOffline()
  expect(await listIds()).toEqual([renamed.id])
})

test('a slow list neither brings back a ticket that was closed meanwhile nor takes away a new one', async () => {
  const { id } = await openTicket()
  const slow = await list()
  const askedAt = new Date().toISOString()
  await ticketService.completeTicket(id, null)
  const made = await openTicket()
  await ticketService.cacheTicketsWithItems(slow, { userId: shop.userId, status: 'active' }, askedAt)
  goOffline()
  expect(await listIds()).toEqual([made.id])
})

test('a ticket is in no list while it is being paid', async () => {
  const { id } = await openTicket()
  markTicketCompletionPending(id)
  expect(await listIds()).toEqual([])
  goOffline()
  expect(await listIds()).toEqual([])
  clearTicketCompletionPending(id)
  expect(await listIds()).toEqual([id])
})

test('a range holds the tickets at its very ends, online and offline', async () => {
  const midnight = '2026-03-01T00:00:00.000Z'
  const { id } = await openTicket({ createdAt: midnight })
  await openTicket({ createdAt: '2026-03-01T00:00:01.000Z' })
  const read = () =>
    ticketService.fetchTicketsCacheFirst(shop.userId, { dateFrom: midnight, dateTo: midnight })
  expect(await read()).toMatchObject([{ id }])
  goOffline()
  expect(await read()).toMatchObject([{ id }])
})

test('a copy shows the names and departments that the device knows', async () => {
  const [member, item, department] = [randomUUID(), randomUUID(), randomUUID()]
  const user_id = shop.userId
  await writeTransaction(async (tx) => {
    const names = { preferred_name: 'Ada', last_name: 'King', pin_code: '' }
    await insertRows(tx, 'offline_team_members', [{ id: member, business_owner_id: user_id, ...names }])
    await insertRows(tx, 'pos_departments', [{ id: department, name: 'Bar', user_id }])
    await insertRows(tx, 'pos_items', [
      { id: item, name: 'Gin', price: 1, department_id: department, user_id },
    ])
  })
  const items = [aLine({ item_id: item }), aLine({ item_id: item, department_name: 'Grill' }), aLine()]
  const id = await ticketService.saveTicketLocalFirst(anInput({ createdBy: member, assignedTo: item, items }))
  expect(await ticketService.findTicket(id)).toMatchObject({
    created_by_name: 'Ada King',
    assigned_to_name: null,
    customer_name: null,
    items: [{ departmentName: 'Bar' }, { departmentName: 'Grill' }, { departmentName: null }],
  })
})

test('a ticket is looked at as the device has it, and worked on as the backend has it', async () => {
  const [id] = (await openElsewhere(1)) as [string]
  expect(await ticketService.findTicket(id)).toMatchObject({ items: [{ item_name: 'Unknown Item' }] })
  await ticketService.findLatestTicket(id)
  await changeElsewhere(id, { status: 'completed' })
  expect(await ticketService.findTicket(id)).toMatchObject({ status: 'active' })
  expect(await ticketService.findLatestTicket(id)).toMatchObject({ status: 'completed' })
})

describe('tickets without their lines', () => {
  test.each([
    { text: '  terr ', found: ['Terrace'] },
    { text: '"A", (50%)', found: ['"A", (50%) off'] },
    { text: 'x,status.eq.active', found: [] },
    { text: ' ', found: ['"A", (50%) off', 'Terrace'] },
  ])('a search for $text finds the same online and offline', async ({ text, found }) => {
    const search = async () =>
      (await ticketService.searchTickets(shop.userId, text)).map((one) => one.ticket_name)
    for (const ticketName of ['Terrace', '"A", (50%) off'])
      await ticketService.saveTicketLocalFirst(await openTicket({ ticketName }))
    expect((await search()).sort()).toEqual(found)
    goOffline()
    expect((await search()).sort()).toEqual(found)
  })

  test("a member's are those assigned to them, and their own that nobody has; offline too", async () => {
    const [ada, ben] = [await addMember('Ada'), await addMember('Ben')]
    await openTicket({ createdBy: ada })
    await openTicket({ createdBy: ada, assignedTo: ben })
    await openTicket({ createdBy: ada, status: 'voided' })
    await openTicket()
    await ticketService.saveTicketLocalFirst(await openTicket({ assignedTo: ada }))
    expect(await ticketService.getTicketsForTeamMember(ada, 'active')).toHaveLength(2)
    expect(await ticketService.getTeamMemberTicketStats(ada)).toMatchObject({ active: 2, total: 3 })
    expect(await ticketService.getTicketsCounts(shop.userId)).toMatchObject({ active: 4, total: 5 })
    expect(await ticketService.getTicketStats(shop.userId)).toMatchObject({ active: 4, total: 4 })
    expect(await ticketService.getTicketsWithTeamInfo(shop.userId, 'void')).toMatchObject([
      { created_by_name: 'Ada' },
    ])
    goOffline()
    expect(await ticketService.getTicketsForTeamMember(ada, 'active')).toMatchObject([
      { assigned_to: ada },
      { created_by: ada },
    ])
    await ticketService.saveTicketLocalFirst(anInput({ createdBy: ada, assignedTo: ben }))
    expect(await ticketService.getTeamMemberTicketStats(ada)).toMatchObject({ active: 1 })
  })

  test('25 are three pages', async () => {
    await openElsewhere(25)
    const { tickets, ...pages } = await ticketService.getPaginatedTickets(shop.userId, { page: 3 })
    expect([tickets.length, pages]).toEqual([1, { totalCount: 25, totalPages: 3, currentPage: 3 }])
  })

  test('the feed tells of the tickets of its location only', async () => {
    const heard = jest.fn()
    const stop = ticketService.subscribeToTicketChanges(shop.userId, shop.locationId, heard)
    await until(async () => {
      await openTicket({ locationId: randomUUID() })
      await openTicket()
      return heard.mock.calls.length > 2
    }).finally(stop)
    for (const [change] of heard.mock.calls) expect(change.new.location_id).toBe(shop.locationId)
  })
})
