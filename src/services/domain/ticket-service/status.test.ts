import { changeElsewhere, readBackendTicket, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { failNext, goOffline } from '@test/owner-session'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'

import { ticketService } from './index'

const { shop, anInput, openTicket, list, listIds, addMember } = setUpTicketShop()
const reason = { voidReasonCode: ' other ', voidReasonNote: ' spilt ' }

describe.each([
  { where: 'online', connect: () => undefined, read: readBackendTicket },
  { where: 'offline', connect: goOffline, read: ticketService.getOfflineTicketById },
])('$where', ({ connect, read }) => {
  test('a void needs a reason, and another status clears it', async () => {
    const { id } = await openTicket()
    connect()
    const blank = ticketService.updateTicketStatus(id, 'void', { voidReasonCode: ' ' })
    await expect(blank).rejects.toThrow('A void reason is required')
    await ticketService.updateTicketStatus(id, 'void', reason)
    expect(await read(id)).toMatchObject({
      status: 'voided',
      void_reason_code: 'other',
      void_reason_note: 'spilt',
    })
    expect([await listIds(), await listIds('void')]).toEqual([[], [id]])
    await ticketService.scheduleTicket(id)
    expect(await read(id)).toMatchObject({ status: 'scheduled', void_reason_code: null, voided_at: null })
  })

  test('a ticket is completed once, and then neither voided nor reopened', async () => {
    const [ada, ben] = [await addMember('Ada'), await addMember('Ben')]
    const { id } = await openTicket()
    connect()
    await ticketService.completeTicket(id, ada)
    expect(await ticketService.completeTicket(id, ben)).toBe(true)
    await expect(ticketService.updateTicketStatus(id, 'voided', reason)).rejects.toThrow('cannot be voided')
    await expect(ticketService.unscheduleTicket(id)).rejects.toThrow('cannot be reopened')
    expect(await read(id)).toMatchObject({ status: 'completed', completed_by: ada, items: [{ quantity: 2 }] })
  })

  test('the kitchen serves a line', async () => {
    const { id } = await openTicket()
    connect()
    await ticketService.updateTicketItemStatus((await list())[0]!.items[0]!.id, 'completed')
    expect(await read(id)).toMatchObject({ items: [{ status: 'completed' }] })
    expect(await list()).toMatchObject([{ items: [{ item_name: 'Soda (Regular)' }] }])
  })

  test('a hand-over moves each ticket once, and names those that it could not', async () => {
    const toMemberId = await addMember('Ada')
    const [one, two, unknown] = [(await openTicket()).id, (await openTicket()).id, randomUUID()]
    connect()
    const request = { ticketIds: [one, unknown, one, '', two], toMemberId }
    const nothing = { transferred: [], failed: [] }
    expect(await ticketService.transferOpenOrders({ ...request, fromMemberId: toMemberId })).toEqual(nothing)
    expect(await ticketService.transferOpenOrders(request)).toEqual({
      transferred: [one, two],
      failed: [unknown],
    })
    expect(await read(two)).toMatchObject({ assigned_to: toMemberId })
  })
})

test('a screen that has not heard of the payment does not void the ticket', async () => {
  const { id } = await openTicket()
  await changeElsewhere(id, { status: 'completed' })
  await expect(ticketService.updateTicketStatus(id, 'voided', reason)).rejects.toThrow('already completed')
  expect(await ticketService.batchUpdateTicketStatus([id], 'void')).toEqual({ success: [], failed: [id] })
  expect(await readBackendTicket(id)).toMatchObject({ status: 'completed' })
})

test('a void that gets no answer stands here, and waits to be sent', async () => {
  const { id } = await openTicket()
  await failNext(shop.userId, 'POST', 'rpc/close_ticket', 'drop')
  await ticketService.updateTicketStatus(id, 'void', reason)
  expect([await listIds(), await ticketService.hasPendingLocalTicket(id)]).toEqual([[], true])
})

test('offline, a ticket or line that the device does not know cannot be changed', async () => {
  goOffline()
  const refusal = 'Ticket is not available offline'
  await expect(ticketService.completeTicket(randomUUID(), null)).rejects.toThrow(refusal)
  await expect(ticketService.updateTicketItemStatus(randomUUID(), 'completed')).rejects.toThrow(refusal)
})

test('online, a ticket whose copy waits is changed in the copy', async () => {
  const input = await openTicket()
  await ticketService.updateTicketLocalFirst(input)
  await ticketService.completeTicket(input.id, null)
  expect(await ticketService.isLocalPendingCompleted(input.id)).toBe(true)
  expect(await readBackendTicket(input.id)).toMatchObject({ status: 'active' })
  expect(await listIds()).toEqual([])
})

test('a row is marked as synced only after the backend has accepted the change', async () => {
  const input = await openTicket()
  await ticketService.saveTicketLocalFirst(input)
  await safeExecuteQuery("UPDATE saved_orders SET sync_status = 'conflict'")
  const readRows = () => executeSelectQuery('SELECT status, sync_status FROM saved_orders')
  await failNext(shop.userId, 'PATCH', 'saved_orders')
  await expect(ticketService.scheduleTicket(input.id)).rejects.toBeDefined()
  expect(await readRows()).toEqual([{ status: 'active', sync_status: 'conflict' }])
  await ticketService.scheduleTicket(input.id)
  expect(await readRows()).toEqual([{ status: 'scheduled', sync_status: 'synced' }])
})

test.each([
  { failure: 400, why: 'refused', isKept: false },
  { failure: 403, why: 'refused by the platform before the backend has seen it', isKept: true },
  { failure: 'drop', why: 'not answered', isKept: true },
] as const)('an assignment that is $why stays on the device: $isKept', async ({ failure, isKept }) => {
  const ada = await addMember('Ada')
  const { id } = await openTicket()
  await failNext(shop.userId, 'PATCH', 'saved_orders', failure)
  const assigning = ticketService.assignTicket(id, ada)
  await (isKept ? assigning : expect(assigning).rejects.toBeDefined())
  expect(await readBackendTicket(id)).toMatchObject({ assigned_to: null })
  expect(await ticketService.getOfflineTicketById(id)).toMatchObject({ assigned_to: isKept ? ada : null })
  expect(await ticketService.hasPendingLocalTicket(id)).toBe(isKept)
})

test('assignments on the backend are logged, and stand when the log fails', async () => {
  const [ada, ben] = [await addMember('Ada'), await addMember('Ben')]
  const { id } = await openTicket()
  await ticketService.assignTicket(id, ada, ben, 'Break', ben)
  await failNext(shop.userId, 'POST', 'ticket_assignments')
  await ticketService.assignTicket(id, null)
  expect(await readBackendTicket(id)).toMatchObject({ assigned_to: null })
  await ticketService.saveTicketLocalFirst(anInput({ id }))
  await ticketService.assignTicket(id, ben)
  expect(await ticketService.getTicketAssignments(id)).toMatchObject([
    {
      assigned_from: ben,
      notes: 'Break',
      user_id: shop.userId,
      assigned_to_member: { preferred_name: 'Ada' },
      assigned_by_member: { preferred_name: 'Ben' },
    },
  ])
})

test.each([
  { status: 404, tries: 1 },
  { status: 500, tries: 3 },
])('what fails with $status is tried $tries times', async ({ status, tries }) => {
  const operation = jest.fn().mockRejectedValue({ status })
  await expect(ticketService.withRetry(operation, 3, 1)).rejects.toEqual({ status })
  expect(operation).toHaveBeenCalledTimes(tries)
})
