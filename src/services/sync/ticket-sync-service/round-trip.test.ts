import { changeElsewhere, loseNextAnswer, readBackendTicket, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { answerInstead } from '@test/answer-instead'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { until } from '@test/until'
import { ticketService } from '@/services/domain/ticket-service'
import { storeTicketCompletion } from '@/services/domain/ticket-service/completion'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { restoreUnsentRecords } from '@/services/platform/database/unsent-records'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { alertQueue, answerAlert } from '@/services/platform/device/alert-queue'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'

import { ticketSyncService } from './index'

const { shop, aLine, anInput, openTicket, list, listIds } = setUpTicketShop()

/** Tickets are sent only where a test asks for it. */
const stopSending = () => jest.spyOn(ticketSyncService, 'requestTicketSync').mockImplementation()
beforeEach(stopSending)
beforeEach(() => alertQueue.setState({ alerts: [] }))

async function sendTickets() {
  await goOnline()
  stopSending()
  await ticketSyncService.syncPendingTickets()
}

const pay = (ticketId: string, paymentId = 42) =>
  ticketService.completePaidTicket({ ticketId, paymentId, completedBy: null })

test('a local save is sent, after which the ticket is still at hand offline', async () => {
  await goOnline()
  const id = await ticketService.saveTicketLocalFirst(anInput())
  await until(async () => !(await ticketService.hasPendingLocalTicket(id)))
  await until(async () => (await readBackendTicket(id)).items.length === 1)
  goOffline()
  expect(await list()).toMatchObject([{ id, items: [{ item_name: 'Soda (Regular)' }] }])
})

test('the table, and a line without a catalog item, outlive a change made offline', async () => {
  const table = { id: randomUUID(), name: 'T4' }
  await supabase.from('pos_tables').insert(table).throwOnError()
  const { id } = await openTicket({ tableId: table.id, items: [aLine({ item_id: null }), aLine()] })
  await list()
  goOffline()
  await ticketService.scheduleTicket(id)
  await sendTickets()
  expect(await readBackendTicket(id)).toMatchObject({
    status: 'scheduled',
    table_id: table.id,
    items: [{ item_id: null }, { item_id: shop.soda.item.id }],
  })
})

test('a ticket waits for a backend that has yet to learn the procedure, however long that takes', async () => {
  goOffline()
  const id = await ticketService.saveTicketLocalFirst(anInput())
  const body = { code: 'PGRST202', message: 'Could not find the function in the schema cache' }
  const older = { 'POST /rest/v1/rpc/save_tickets_with_items': Response.json(body, { status: 404 }) }
  await goOnline()
  stopSending()
  const asked = answerInstead(older)
  for (let time = 0; time < 6; time++) await ticketSyncService.syncPendingTickets()
  expect(asked).toHaveLength(6)
  jest.restoreAllMocks()
  await sendTickets()
  expect(await readBackendTicket(id)).toMatchObject({ status: 'active', items: [{}] })
})

test('a ticket that was paid elsewhere is not voided by a register that was offline', async () => {
  const { id } = await openTicket()
  await changeElsewhere(id, { status: 'completed' })
  goOffline()
  await ticketService.updateTicketStatus(id, 'voided', { voidReasonCode: 'other' })
  await sendTickets()
  expect(await readBackendTicket(id)).toMatchObject({ status: 'completed' })
  expect(await ticketService.getOfflineTicketById(id)).toBeNull()
})

test('three sodas replace two offline, and the two are paid elsewhere: one soda is still owed', async () => {
  const [old, anew] = [
    aLine({ id: randomUUID() }),
    aLine({ id: randomUUID(), quantity: 3, totalPrice: 3000 }),
  ]
  const ticket = await openTicket({ items: [old] })
  goOffline()
  await ticketService.updateTicketLocalFirst({
    ...ticket,
    loaded: { fields: null, items: [old] },
    items: [anew],
  })
  await goOnline()
  stopSending()
  await changeElsewhere(ticket.id, { status: 'completed' })
  await sendTickets()
  expect((await list()).map(({ items }) => items.map((line) => line.quantity))).toEqual([[1]])
})

test('a round that is still owed is not called paid when the first answer was lost', async () => {
  const ticket = await openTicket()
  goOffline()
  await ticketService.updateTicketLocalFirst({ ...ticket, items: [...ticket.items, aLine({ note: 'cold' })] })
  await goOnline()
  stopSending()
  await changeElsewhere(ticket.id, { status: 'completed' })
  loseNextAnswer()
  await ticketSyncService.syncPendingTickets()
  await sendTickets()
  expect(await list()).toMatchObject([{ items: [{ note: 'cold' }] }])
  const [notice] = alertQueue.getState().alerts
  expect(notice?.message).toMatch(
    / was paid on another register\..* or is on a new ticket of the same name\.$/,
  )
})

test('when another register has charged a part of the ticket, the payment here tells what is still due', async () => {
  const { id } = await openTicket()
  const { items } = await readBackendTicket(id)
  const p_new_ticket_id = randomUUID()
  const p_moves = [{ id: items[0]!.id, quantity: 1 }]
  await supabase.rpc('split_ticket', { p_ticket_id: id, p_moves, p_new_ticket_id }).throwOnError()
  await changeElsewhere(p_new_ticket_id, { status: 'completed' })
  await ticketService.completePaidTicket({
    ticketId: id,
    paymentId: 42,
    completedBy: null,
    amount: 2000,
    clientTxnId: randomUUID(),
    lines: { items, loaded: items },
  })
  await sendTickets()
  const [notice] = alertQueue.getState().alerts
  expect(notice?.title).toBe('Table 4: Paid Twice')
  expect(notice?.message).toMatch(/^Part of "Table 4" was paid .* be charged again: 1 × Soda \(Regular\)\.$/)
  // The app may end before anybody has read it.
  const unread = () => kvStorage.getList(scopedStorageKey('payment-notices', shop.userId))
  expect(unread()).toContainEqual([notice!.title, notice!.message])
  answerAlert(notice!.id, notice!.buttons[0]!)
  expect(unread()).not.toContainEqual([notice!.title, notice!.message])
})

test('a bill that was printed offline counts once, also when its event is delayed', async () => {
  const input = await openTicket()
  await ticketService.updateTicketLocalFirst(input)
  const now = new Date().toISOString()
  const event = { id: randomUUID(), idempotency_key: randomUUID(), action: 'bill_print', ticket_id: input.id }
  await writeTransaction((tx) =>
    insertRows(tx, 'ticket_action_events', [
      { ...event, location_id: shop.locationId, created_at: now, updated_at: now },
    ]),
  )
  await safeExecuteQuery('UPDATE saved_orders SET bill_print_count = 1')
  await failNext(shop.userId, 'POST', 'rpc/sync_offline_ticket_action_event', 'drop')
  await sendTickets()
  await sendTickets()
  expect(await readBackendTicket(input.id)).toMatchObject({ bill_print_count: 1 })
  expect(await ticketService.hasPendingLocalTicket(input.id)).toBe(false)
})

test('a discount that is more than what a split leaves is the same on the backend as here', async () => {
  const [stays, goes] = [4000, 6000].map((totalPrice) => aLine({ id: randomUUID(), totalPrice }))
  const { id } = await openTicket({ items: [stays!, goes!], discountAmount: 5000 })
  goOffline()
  const newTicketId = randomUUID()
  const moves = [{ id: goes!.id, quantity: 2 }]
  const here = await ticketService.splitTicket({ ticketId: id, newTicketId, moves })
  await sendTickets()
  const there = [await readBackendTicket(id), await readBackendTicket(newTicketId)]
  const sumsOf = (tickets: { total_amount: number; discount_amount: number }[]) =>
    tickets.map((ticket) => [ticket.total_amount, ticket.discount_amount])
  const sums = [
    [0, 4000],
    [5000, 1000],
  ]
  expect(sumsOf([here.source.ticket, here.newTicket.ticket])).toEqual(sums)
  expect(sumsOf(there)).toEqual(sums)
})

describe('a merge made offline, when another register has charged one of its tickets', () => {
  const sodas = (quantity: number) => ({
    items: [aLine({ quantity, totalPrice: quantity * 1000 })],
    totalAmount: quantity * 1000,
  })
  const readSum = async (id: string) => {
    const { status, total_amount, items } = await readBackendTicket(id)
    return [status, total_amount, ...items.map((line) => line.quantity)]
  }

  /** Merges a ticket of two sodas into one of three. One soda of the `changed` ticket was added offline. */
  async function merge(changed: 'target' | 'source' | null) {
    const target = await openTicket(sodas(changed === 'target' ? 2 : 3))
    const source = await openTicket(sodas(changed === 'source' ? 1 : 2))
    goOffline()
    if (changed === 'target') await ticketService.updateTicketLocalFirst({ ...target, ...sodas(3) })
    if (changed === 'source') await ticketService.updateTicketLocalFirst({ ...source, ...sodas(2) })
    await ticketService.mergeTickets({ targetId: target.id, sourceId: source.id })
    return { target, source }
  }

  async function chargeElsewhereAndSend(id: string) {
    await goOnline()
    stopSending()
    await changeElsewhere(id, { status: 'completed' })
    await sendTickets()
  }

  // A soda that was added here to the ticket paid there is still owed, on a new ticket.
  test.each([
    { changed: 'target', paid: 'source', open: 'target', units: 3, owed: 0 },
    { changed: 'source', paid: 'source', open: 'target', units: 3, owed: 1 },
    { changed: 'target', paid: 'target', open: 'source', units: 2, owed: 1 },
    { changed: 'source', paid: 'target', open: 'source', units: 2, owed: 0 },
  ] as const)('$changed changed here, $paid paid: the $open is open with its own lines', async (row) => {
    const tickets = await merge(row.changed)
    await chargeElsewhereAndSend(tickets[row.paid].id)
    expect(await readSum(tickets[row.open].id)).toEqual(['active', row.units * 1000, row.units])
    const others = (await list()).filter(({ id }) => id !== tickets[row.open].id)
    expect(others.map(({ ticket_name, items }) => [ticket_name, items.map((line) => line.quantity)])).toEqual(
      row.owed > 0 ? [['Table 4', [row.owed]]] : [],
    )
    expect(alertQueue.getState().alerts).toMatchObject(
      row.owed > 0
        ? [
            {
              title: 'Table 4: Ticket closed elsewhere',
              message: expect.stringContaining(`: ${row.owed} × Soda (Regular).`),
            },
          ]
        : [],
    )
  })

  test.each(['target', null] as const)(
    'a round ordered after it stays (changed before: %s)',
    async (changed) => {
      const { target, source } = await merge(changed)
      await ticketService.updateTicketLocalFirst({ ...target, ...sodas(6) })
      await chargeElsewhereAndSend(source.id)
      expect(await readSum(target.id)).toEqual(['active', 4000, 4])
    },
  )
})

describe('a paid ticket', () => {
  test.each([403, 'drop'] as const)('stays closed here while its completion meets %s', async (fault) => {
    const input = await openTicket({ notes: 'Terrace' })
    await pay(input.id)
    await pay(input.id, 43)
    await failNext(shop.userId, 'POST', 'rpc/close_ticket', fault)
    await sendTickets()
    expect(await readBackendTicket(input.id)).toMatchObject({ status: 'active' })
    expect(await listIds()).toEqual([])
    await expect(ticketService.updateTicketLocalFirst(input)).rejects.toThrow('already completed')
    await expect(ticketService.scheduleTicket(input.id)).rejects.toThrow('already completed')
    goOffline()
    expect([await listIds(), await listIds('completed')]).toEqual([[], [input.id]])
    await sendTickets()
    expect(await readBackendTicket(input.id)).toMatchObject({
      status: 'completed',
      completed_by: null,
      notes: 'Terrace\nCompleted with payment ID: 42',
    })
    expect(await ticketService.hasPendingLocalTicket(input.id)).toBe(false)
  })

  test.each(['another register', 'this one'])(
    'is paid twice although this device had heard that %s was first',
    async (who) => {
      const { id } = await openTicket()
      const [first, second] = [randomUUID(), randomUUID()]
      const payHere = (clientTxnId: string) =>
        ticketService.completePaidTicket({ ticketId: id, paymentId: 43, completedBy: null, clientTxnId })
      if (who === 'this one') await payHere(first)
      else {
        const ticket = { id, status: 'completed' }
        await supabase.rpc('close_ticket', { p_ticket: ticket, p_payment_id: first }).throwOnError()
        // The read before the payment, whose answer came too late to stop it.
        await ticketService.findLatestTicket(id)
      }
      await payHere(second)
      expect(await listIds()).toEqual([])
      await sendTickets()
      expect(await readBackendTicket(id)).toMatchObject({ paid_by: first, paid_again_by: [second] })
      expect(await ticketService.hasPendingLocalTicket(id)).toBe(false)
    },
  )

  test('keeps the lines that another register has added', async () => {
    const { id } = await openTicket()
    await supabase.from('saved_order_items').insert({ saved_order_id: id, note: 'late' }).throwOnError()
    await pay(id)
    await sendTickets()
    expect(await readBackendTicket(id)).toMatchObject({ status: 'completed', items: [{}, { note: 'late' }] })
  })

  test('is completed though the device does not know it, and signs out in between', async () => {
    const id = randomUUID()
    await supabase.from('saved_orders').insert({ id }).throwOnError()
    await pay(id)
    await clearAllOfflineDatabaseData()
    await restoreUnsentRecords(shop.userId)
    await sendTickets()
    expect(await readBackendTicket(id)).toMatchObject({ status: 'completed' })
  })

  test('is completed after its split is repeated on the backend, and does not come back offline', async () => {
    const { id } = await openTicket()
    goOffline()
    const newTicketId = randomUUID()
    await ticketService.splitTicket({ ticketId: id, newTicketId, moves: [aLine({ quantity: 1 })] })
    await pay(id)
    await sendTickets()
    expect(await readBackendTicket(id)).toMatchObject({ status: 'completed', total_amount: 1000 })
    expect(await readBackendTicket(newTicketId)).toMatchObject({ status: 'active', total_amount: 1000 })
    goOffline()
    expect(await listIds()).toEqual([newTicketId])
  })

  test('is completed after its split though the clock was set back in between', async () => {
    const { id } = await openTicket()
    goOffline()
    await ticketService.splitTicket({
      ticketId: id,
      newTicketId: randomUUID(),
      moves: [aLine({ quantity: 1 })],
    })
    jest.spyOn(Date, 'now').mockReturnValue(Date.now() - 3_600_000)
    await pay(id)
    await sendTickets()
    expect(await readBackendTicket(id)).toMatchObject({ status: 'completed' })
  })

  test('stays open when the transaction of its sale fails', async () => {
    const { id } = await openTicket()
    const selling = writeTransaction(async (tx) => {
      await storeTicketCompletion(tx, { ticketId: id, paymentId: 42, completedBy: null })
      throw new Error('The app was closed')
    })
    await expect(selling).rejects.toThrow('The app was closed')
    goOffline()
    expect(await listIds()).toEqual([id])
  })
})
