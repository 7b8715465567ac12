import { failNext, goOnline, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { aTicket, aTicketLine } from '@test/tickets'
import { until } from '@test/until'
import { changesBeingSent } from '@/services/domain/ticket-service/change-log'
import { storeTicketCompletion } from '@/services/domain/ticket-service/completion'
import { keepChange, writeCopy } from '@/services/domain/ticket-service/outbox'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { setForcedOfflineMode } from '@/services/platform/network-mock'
import { supabase } from '@/services/platform/supabase'
import type { TicketBundle } from '@/types/ticket'

import { TicketSyncService, ticketSyncService } from './index'

let userId: string

beforeAll(async () => {
  userId = await signInNewOwner()
})
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  // Tickets are sent only where a test asks for it.
  jest.spyOn(ticketSyncService, 'requestTicketSync').mockImplementation()
})
const tables = [
  'saved_orders',
  'saved_order_items',
  'cached_saved_orders',
  'cached_saved_order_items',
  'pending_ticket_structure_ops',
  'ticket_action_events',
]
afterEach(async () => {
  await goOnline()
  for (const table of tables) await safeExecuteQuery(`DELETE FROM ${table}`)
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

const longSince = '2026-01-01T09:00:00.000Z'
const later = '2026-01-01T10:00:00.000Z'

type Line = ReturnType<typeof aTicketLine> & { saved_order_id: string }
type Ticket = ReturnType<typeof aTicket>

/** Each with a note of its own: a merge would join equal lines. */
const linesOf = (id: string, ...totals: number[]): Line[] =>
  totals.map((total_price) => aTicketLine({ saved_order_id: id, total_price, note: randomUUID() }) as Line)

const bundleOf = (ticket: Ticket, items: Line[] = []) => ({ ticket, items }) as unknown as TicketBundle

/** Stores a ticket as a merge or split leaves it on this device; `queueOp` queues the change itself. */
const storeCopy = (ticket: Ticket & { void_reason_code?: string }, lines?: Line[]) =>
  writeTransaction((tx) => writeCopy(tx, bundleOf(ticket, lines)))

const save = (ticket: Ticket, lines?: Line[], before?: Line[]) =>
  writeTransaction((tx) => keepChange(tx, before ? bundleOf(ticket, before) : null, bundleOf(ticket, lines)))

const readLocal = (id: string) =>
  executeSelectQuery<{ sync_status: string }>('SELECT * FROM saved_orders WHERE id = ?', [id])

/** Status and line totals, as the backend has them. */
async function readRemote(id: string) {
  const { data } = await supabase
    .from('saved_orders')
    .select('status, saved_order_items(total_price)')
    .eq('id', id)
    .order('line_no', { referencedTable: 'saved_order_items' })
    .maybeSingle()
  return data && [data.status, ...data.saved_order_items.map((line) => line.total_price)]
}

/** A ticket that the backend already has. */
async function openRemotely(...totals: number[]): Promise<{ ticket: Ticket; items: Line[] }> {
  const ticket = aTicket({ user_id: userId }) as Ticket
  const items = linesOf(ticket.id, ...totals)
  const { error } = await supabase.rpc('save_ticket_with_items', {
    p_ticket: ticket,
    p_items: items.map(({ modifiers: _, ...line }) => line),
  })
  if (error) throw error
  return { ticket, items }
}

const nothing = { ticketsSynced: 0, itemsSynced: 0 }

test('a ticket goes with its lines and leaves the device', async () => {
  const ticket = aTicket({ user_id: userId }) as Ticket
  const modifiers = [{ option_id: 'x', name: 'Extra cheese', price: 500, quantity: 1 }]
  const [first, second] = linesOf(ticket.id, 500, 700)
  await save(ticket, [{ ...first!, modifiers: JSON.stringify(modifiers), is_new: 1 }, second!])

  setForcedOfflineMode(true)
  expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
  setForcedOfflineMode(false)
  expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 1, itemsSynced: 2 })
  expect(await readRemote(ticket.id)).toEqual(['active', 500, 700])
  const { data } = await supabase.from('saved_order_items').select().eq('id', first!.id).single()
  expect(data).toMatchObject({ modifiers, is_new: true })
  expect(await readLocal(ticket.id)).toEqual([])
  expect(await executeSelectQuery('SELECT * FROM saved_order_items')).toEqual([])
})

test('an order that the backend refuses holds up the next order of its ticket, but no other ticket', async () => {
  const [first, broken, last] = [1, 2, 3].map(() => aTicket({ user_id: userId }) as Ticket)
  for (const ticket of [first!, broken!, last!]) await save(ticket, linesOf(ticket.id, 500))
  await safeExecuteQuery(
    `UPDATE pending_ticket_structure_ops SET payload = json_set(payload, '$.ticket.total_amount', 'much')
     WHERE ticket_ids LIKE ?`,
    [`%${broken!.id}%`],
  )
  await save(broken!, linesOf(broken!.id, 500, 700))
  expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 2, itemsSynced: 2 })
  expect(await readRemote(first!.id)).toEqual(['active', 500])
  expect(await readRemote(last!.id)).toEqual(['active', 500])
  expect(await readRemote(broken!.id)).toBeNull()
  const waiting = await executeSelectQuery(
    "SELECT refusals FROM pending_ticket_structure_ops WHERE sync_status = 'pending' ORDER BY rowid",
  )
  expect(waiting).toEqual([{ refusals: 1 }, { refusals: 0 }])
})

test('what is changed while the ticket is on its way follows it', async () => {
  const ticket = aTicket({ user_id: userId }) as Ticket
  const lines = linesOf(ticket.id, 500)
  await save(ticket, lines)
  const rpc = supabase.rpc.bind(supabase)
  jest.spyOn(supabase, 'rpc').mockImplementationOnce((async (...call: Parameters<typeof rpc>) => {
    const answer = await rpc(...call)
    await save(ticket, [...lines, ...linesOf(ticket.id, 700)], lines)
    return answer
  }) as never)
  expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 1, itemsSynced: 1 })
  expect(await readLocal(ticket.id)).toMatchObject([{ sync_status: 'pending' }])
  expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 1, itemsSynced: 2 })
  expect(await readRemote(ticket.id)).toEqual(['active', 500, 700])
  expect(await readLocal(ticket.id)).toEqual([])
})

test('an approval that the backend refuses is a conflict; a lost connection is none', async () => {
  const event = {
    location_id: randomUUID(),
    ticket_id: randomUUID(),
    action: 'bill_print',
    created_at: longSince,
    updated_at: longSince,
  }
  await writeTransaction((tx) =>
    insertRows(tx, 'ticket_action_events', [
      { ...event, id: randomUUID(), idempotency_key: 'good' },
      { ...event, id: randomUUID(), idempotency_key: 'bad', policy_version: 'first' },
    ]),
  )
  const readEvents = () => executeSelectQuery('SELECT status, sync_status FROM ticket_action_events')
  await failNext(userId, 'POST', 'rpc/sync_offline_ticket_action_event', 'drop')
  await ticketSyncService.syncPendingTickets()
  const refused = { status: 'conflict', sync_status: 'conflict' }
  expect(await readEvents()).toEqual([{ status: 'authorized', sync_status: 'pending' }, refused])
  await ticketSyncService.syncPendingTickets()
  expect(await readEvents()).toEqual([{ status: 'authorized', sync_status: 'synced' }, refused])
  const { data } = await supabase.from('ticket_action_events').select('idempotency_key').eq('user_id', userId)
  expect(data).toEqual([{ idempotency_key: 'good' }])
})

const nextMoment = () => new Promise((resolve) => setTimeout(resolve))

test('three requests in one moment are one run', async () => {
  const service = new TicketSyncService()
  const runs = jest.spyOn(service, 'syncPendingTickets').mockResolvedValue(nothing)
  for (let request = 0; request < 3; request++) service.requestTicketSync()
  await nextMoment()
  expect(runs).toHaveBeenCalledTimes(1)
})

test('a ticket saved during a run goes right after it', async () => {
  const service = new TicketSyncService()
  const [first, second] = [aTicket({ user_id: userId }), aTicket({ user_id: userId })] as Ticket[]
  await save(first!)
  const rpc = supabase.rpc.bind(supabase)
  jest.spyOn(supabase, 'rpc').mockImplementationOnce((async (...call: Parameters<typeof rpc>) => {
    await save(second!)
    service.requestTicketSync()
    await nextMoment()
    expect(await service.syncPendingTickets()).toEqual(nothing)
    return rpc(...call)
  }) as never)
  expect(await service.syncPendingTickets()).toMatchObject({ ticketsSynced: 1 })
  while ((await readLocal(second!.id)).length > 0) await nextMoment()
  expect(await readRemote(second!.id)).toEqual(['active'])
})

test('after many lost answers, the next change is tried again within seconds', async () => {
  const service = new TicketSyncService()
  const requestSync = service.requestTicketSync.bind(service)
  const retries = jest.spyOn(service, 'requestTicketSync').mockImplementation()
  const loseAnswer = () => failNext(userId, 'POST', 'rpc/save_tickets_with_items', 'drop')
  await save(aTicket({ user_id: userId }) as Ticket)
  for (let loss = 0; loss < 4; loss++) {
    await loseAnswer()
    await service.syncPendingTickets()
  }
  expect(retries.mock.calls).toEqual([[2000], [4000], [8000], [16_000]])
  await loseAnswer()
  requestSync()
  await until(async () => retries.mock.calls.length === 5)
  expect(retries).toHaveBeenLastCalledWith(2000)
})

test('what is on its way already is not sent a second time', async () => {
  const ticket = aTicket({ user_id: userId }) as Ticket
  await save(ticket)
  const [change] = await executeSelectQuery<{ id: string }>('SELECT id FROM pending_ticket_structure_ops')
  changesBeingSent.add(change!.id)
  expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
  expect(await readRemote(ticket.id)).toBeNull()
  changesBeingSent.delete(change!.id)
  expect(await ticketSyncService.syncPendingTickets()).toMatchObject({ ticketsSynced: 1 })
})

describe('merges and splits made here', () => {
  interface Op {
    op_type: 'merge' | 'split'
    ids: string[]
    payload: object
    created_at?: string
  }

  const queueOp = ({ op_type, ids, payload, created_at = longSince }: Op) =>
    writeTransaction((tx) =>
      insertRows(tx, 'pending_ticket_structure_ops', [
        {
          id: randomUUID(),
          op_type,
          created_at,
          updated_at: created_at,
          payload: JSON.stringify(payload),
          ticket_ids: JSON.stringify(ids),
        },
      ]),
    )

  const readOp = async () =>
    (
      await executeSelectQuery<{ sync_status: string; error_message: string | null }>(
        'SELECT sync_status, error_message FROM pending_ticket_structure_ops ORDER BY rowid',
      )
    )[0]

  /** Two tickets of the backend, merged on this device. */
  async function mergeOffline() {
    const target = await openRemotely(500)
    const source = await openRemotely(700)
    const ids = [target.ticket.id, source.ticket.id] as const
    await storeCopy({ ...target.ticket, updated_at: longSince }, [
      ...target.items,
      { ...source.items[0]!, saved_order_id: ids[0] },
    ])
    await storeCopy({
      ...source.ticket,
      status: 'voided',
      void_reason_code: 'merged',
      total_amount: 0,
      updated_at: longSince,
    })
    await queueOp({ op_type: 'merge', ids: [...ids], payload: { targetId: ids[0], sourceId: ids[1] } })
    return ids
  }

  test('the backend merges what it has, lines from other registers too', async () => {
    const [target, source] = await mergeOffline()
    await supabase
      .from('saved_order_items')
      .insert({ id: randomUUID(), saved_order_id: source, total_price: 900, note: 'late' })
    expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 2, itemsSynced: 0 })
    expect(await readRemote(target)).toEqual(['active', 500, 700, 900])
    expect(await readRemote(source)).toEqual(['voided'])
    expect(await executeSelectQuery('SELECT id FROM saved_orders')).toEqual([])
    expect(await readOp()).toMatchObject({ sync_status: 'synced' })
  })

  test('a ticket that was charged here after the merge is completed there', async () => {
    const [target] = await mergeOffline()
    const paid = { ticketId: target, paymentId: 1, completedBy: null }
    await writeTransaction((tx) => storeTicketCompletion(tx, paid))
    expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 3, itemsSynced: 0 })
    expect(await readRemote(target)).toEqual(['completed', 500, 700])
  })

  test('without an answer its tickets wait, and so does a later split of one of them', async () => {
    const [target, source] = await mergeOffline()
    const payload = { ticketId: target, newTicketId: randomUUID(), moves: [{}] }
    await queueOp({ op_type: 'split', ids: [target, payload.newTicketId], payload, created_at: later })
    await failNext(userId, 'POST', 'rpc/merge_tickets', 'drop')
    expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
    expect(await readOp()).toEqual({
      sync_status: 'pending',
      error_message: expect.stringContaining('fetch failed'),
    })
    expect(await readRemote(source)).toEqual(['active', 700])
    await ticketSyncService.syncPendingTickets()
    expect(await readRemote(target)).toEqual(['active', 500, 700])
  })

  test('a merge whose answer was lost is not made twice', async () => {
    const [target, source] = await mergeOffline()
    await supabase.rpc('merge_tickets', { p_target_id: target, p_source_id: source })
    expect(await ticketSyncService.syncPendingTickets()).toMatchObject({ ticketsSynced: 2 })
    expect(await readRemote(target)).toEqual(['active', 500, 700])
  })

  test('when one ticket was completed elsewhere, the other keeps its lines there', async () => {
    const [target, source] = await mergeOffline()
    await supabase.from('saved_orders').update({ status: 'completed' }).eq('id', target)
    await ticketSyncService.syncPendingTickets()
    expect(await readRemote(target)).toEqual(['completed', 500])
    expect(await readRemote(source)).toEqual(['active', 700])
    expect(await executeSelectQuery('SELECT id FROM saved_orders')).toEqual([])
  })

  /** One of two lines, split off on this device. */
  async function splitOffline(quantity = 2) {
    const { ticket, items } = await openRemotely(500, 700)
    const made = aTicket({ user_id: userId, updated_at: longSince }) as Ticket
    await storeCopy({ ...ticket, updated_at: longSince }, [items[0]!])
    await storeCopy(made, linesOf(made.id, 700))
    const payload = { ticketId: ticket.id, newTicketId: made.id, moves: [{ id: items[1]!.id, quantity }] }
    await queueOp({ op_type: 'split', ids: [ticket.id, made.id], payload })
    return [ticket.id, made.id] as const
  }

  test('a split happens once, under the id that the new ticket has here', async () => {
    const [source, made] = await splitOffline()
    expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 2, itemsSynced: 0 })
    await safeExecuteQuery("UPDATE pending_ticket_structure_ops SET sync_status = 'pending'")
    expect(await ticketSyncService.syncPendingTickets()).toMatchObject({ ticketsSynced: 2 })
    expect(await readRemote(source)).toEqual(['active', 500])
    expect(await readRemote(made)).toEqual(['active', 700])
  })

  test('a split of more than is left moves what is there', async () => {
    const [source, made] = await splitOffline(3)
    expect(await ticketSyncService.syncPendingTickets()).toMatchObject({ ticketsSynced: 2 })
    expect(await readRemote(source)).toEqual(['active', 500])
    expect(await readRemote(made)).toEqual(['active', 700])
  })
})
