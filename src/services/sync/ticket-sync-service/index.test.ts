import { failNext, goOnline, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { aTicket, aTicketLine } from '@test/tickets'
import { cacheTicketsWithItems } from '@/services/domain/ticket-service/read-cache'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { setForcedOfflineMode } from '@/services/platform/network-mock'
import { supabase } from '@/services/platform/supabase'

import { TicketSyncService, ticketSyncService } from './index'

let userId: string

beforeAll(async () => {
  userId = await signInNewOwner()
})
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
const tables = [
  ...['saved_orders', 'saved_order_items', 'cached_saved_orders', 'cached_saved_order_items'],
  ...['pending_ticket_structure_ops', 'ticket_action_events'],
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

async function keep(ticket: Ticket | null, lines: Line[] = []) {
  await writeTransaction(async (tx) => {
    if (ticket) await insertRows(tx, 'saved_orders', [ticket])
    await insertRows(tx, 'saved_order_items', lines)
  })
}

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
  await keep(ticket, [{ ...first!, modifiers: JSON.stringify(modifiers), is_new: 1 }, second!])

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

test('what is changed while the ticket is on its way follows it', async () => {
  const ticket = aTicket({ user_id: userId }) as Ticket
  await keep(ticket, linesOf(ticket.id, 500))
  const rpc = supabase.rpc.bind(supabase)
  jest.spyOn(supabase, 'rpc').mockImplementationOnce((async (...call: Parameters<typeof rpc>) => {
    const answer = await rpc(...call)
    await safeExecuteQuery("UPDATE saved_orders SET status = 'completed', updated_at = ? WHERE id = ?", [
      later,
      ticket.id,
    ])
    return answer
  }) as never)
  expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
  expect(await readLocal(ticket.id)).toMatchObject([{ sync_status: 'pending' }])
  expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 1, itemsSynced: 1 })
  expect(await readRemote(ticket.id)).toEqual(['completed', 500])
})

test('a ticket that was completed elsewhere is not reopened and not sent again', async () => {
  const { ticket, items } = await openRemotely(500)
  await supabase.from('saved_orders').update({ status: 'completed' }).eq('id', ticket.id)
  await keep({ ...ticket, updated_at: later }, [...items, ...linesOf(ticket.id, 700)])
  expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
  expect(await readLocal(ticket.id)).toMatchObject([{ sync_status: 'conflict' }])

  const rpc = jest.spyOn(supabase, 'rpc')
  expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
  expect(rpc).not.toHaveBeenCalled()
  expect(await readRemote(ticket.id)).toEqual(['completed', 500])
})

test('what an earlier version has changed leaves alone what another register has added meanwhile', async () => {
  const { ticket, items } = await openRemotely(500, 700)
  const list = (lines: object[]) => cacheTicketsWithItems([{ ...ticket, items: lines } as never])
  await list(items)
  await keep({ ...ticket, updated_at: later }, [items[0]!, ...linesOf(ticket.id, 900)])
  const loaded = items.map(({ modifiers: _, ...line }) => line)
  const both = [...loaded, { ...loaded[0]!, id: randomUUID(), note: 'from elsewhere', total_price: 300 }]
  const change = { p_ticket: { id: ticket.id }, p_loaded: loaded, p_items: both }
  await supabase.rpc('save_ticket_with_items', change).throwOnError()
  // The list of open tickets is read before the push.
  await list(both)
  await ticketSyncService.syncPendingTickets()
  expect(await readRemote(ticket.id)).toEqual(['active', 500, 300, 900])
  expect(await readLocal(ticket.id)).toEqual([])
})

test('lines without a waiting ticket replace those of the backend, which never stands without lines', async () => {
  const { ticket, items } = await openRemotely(500, 700)
  await keep(null, [{ ...items[0]!, total_price: 600 }, ...linesOf(ticket.id, 900)])
  await failNext(userId, 'DELETE', 'saved_order_items', 'drop')
  expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
  expect(await readRemote(ticket.id)).toEqual(['active', 600, 700, 900])
  expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 0, itemsSynced: 2 })
  expect(await readRemote(ticket.id)).toEqual(['active', 600, 900])
})

test('an approval that the backend refuses is a conflict; a lost connection is none', async () => {
  const event = {
    ...{ location_id: randomUUID(), ticket_id: randomUUID(), action: 'bill_print' },
    ...{ created_at: longSince, updated_at: longSince },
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

test('three requests in one moment are one push', async () => {
  const service = new TicketSyncService()
  const pushes = jest.spyOn(service, 'syncPendingTickets').mockResolvedValue(nothing)
  for (let request = 0; request < 3; request++) service.requestTicketSync()
  await nextMoment()
  expect(pushes).toHaveBeenCalledTimes(1)
})

test('a ticket saved while a push runs goes right after it', async () => {
  const [first, second] = [aTicket({ user_id: userId }), aTicket({ user_id: userId })] as Ticket[]
  await keep(first!)
  const rpc = supabase.rpc.bind(supabase)
  jest.spyOn(supabase, 'rpc').mockImplementationOnce((async (...call: Parameters<typeof rpc>) => {
    await keep(second!)
    ticketSyncService.requestTicketSync()
    await nextMoment()
    expect(await ticketSyncService.syncPendingTickets()).toEqual(nothing)
    return rpc(...call)
  }) as never)
  expect(await ticketSyncService.syncPendingTickets()).toMatchObject({ ticketsSynced: 1 })
  while ((await readLocal(second!.id)).length > 0) await nextMoment()
  expect(await readRemote(second!.id)).toEqual(['active'])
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
          ...{ id: randomUUID(), op_type, created_at, updated_at: created_at },
          payload: JSON.stringify({ useRpcReplay: true, ...payload }),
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
    await keep({ ...target.ticket, updated_at: longSince }, [
      ...target.items,
      { ...source.items[0]!, saved_order_id: ids[0] },
    ])
    await keep({
      ...source.ticket,
      ...{ status: 'voided', void_reason_code: 'merged', total_amount: 0, updated_at: longSince },
    })
    const payload = { targetId: ids[0], sourceId: ids[1], sourceBefore: source, targetBefore: target }
    await queueOp({ op_type: 'merge', ids: [...ids], payload })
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

  test('an earlier version has merged tickets that the backend has never seen, and split one of them', async () => {
    const [target, source, part] = [1, 2, 3].map(
      () => aTicket({ user_id: userId, updated_at: longSince }) as Ticket,
    ) as [Ticket, Ticket, Ticket]
    const [cake, tea] = [linesOf(target.id, 500), linesOf(source.id, 700)]
    const useRpcReplay = false
    const merge = {
      ...{ useRpcReplay, targetId: target.id, sourceId: source.id },
      ...{ targetBefore: { ticket: target, items: cake }, sourceBefore: { ticket: source, items: tea } },
    }
    const split = {
      ...{
        useRpcReplay,
        ticketId: target.id,
        newTicketId: part.id,
        moves: [{ id: cake[0]!.id, quantity: 2 }],
      },
      sourceBefore: { ticket: target, items: [...cake, ...tea] },
    }
    await keep(target, [{ ...tea[0]!, saved_order_id: target.id }])
    await keep({ ...source, ...{ status: 'voided', void_reason_code: 'merged', total_amount: 0 } })
    await keep(part, linesOf(part.id, 500))
    await queueOp({ op_type: 'merge', ids: [target.id, source.id], payload: merge })
    await queueOp({ op_type: 'split', ids: [target.id, part.id], payload: split })
    await ticketSyncService.syncPendingTickets()
    expect(await readRemote(target.id)).toEqual(['active', 700])
    expect(await readRemote(source.id)).toEqual(['voided'])
    expect(await readRemote(part.id)).toEqual(['active', 500])
    expect(await executeSelectQuery('SELECT id FROM saved_orders')).toEqual([])
  })

  test('a round that an earlier version has kept before a merge goes with it, and takes nothing of others', async () => {
    const [target, source] = [await openRemotely(500), await openRemotely(700)]
    const list = () =>
      cacheTicketsWithItems([target, source].map(({ ticket, items }) => ({ ...ticket, items })) as never)
    await list()
    // It gave every line a new id at each save.
    const ordered = linesOf(target.ticket.id, 500, 900)
    const targetBefore = { ticket: target.ticket, items: ordered }
    const sourceBefore = { ticket: { ...source.ticket, sync_status: null }, items: source.items }
    const merged = { updated_at: longSince, void_reason_code: 'merged', total_amount: 0 }
    await keep({ ...target.ticket, updated_at: longSince }, [
      ...ordered,
      { ...source.items[0]!, saved_order_id: target.ticket.id },
    ])
    await keep({ ...source.ticket, ...merged, status: 'voided' })
    const ids = [target.ticket.id, source.ticket.id]
    const merge = { targetId: ids[0], sourceId: ids[1], targetBefore, sourceBefore, useRpcReplay: false }
    await queueOp({ op_type: 'merge', ids, payload: merge })
    const elsewhere = { id: randomUUID(), saved_order_id: target.ticket.id, total_price: 300, note: 'late' }
    await supabase.from('saved_order_items').insert(elsewhere).throwOnError()
    target.items.push({ ...target.items[0]!, ...elsewhere })
    await list()

    await ticketSyncService.syncPendingTickets()
    const [status, ...totals] = (await readRemote(ids[0]!))!
    expect([status, ...totals.sort()]).toEqual(['active', 300, 500, 700, 900])
    expect(await readRemote(ids[1]!)).toEqual(['voided'])
    expect(await executeSelectQuery('SELECT id FROM saved_orders')).toEqual([])
  })

  test('a ticket that was charged here after the merge is completed there', async () => {
    const [target] = await mergeOffline()
    await safeExecuteQuery("UPDATE saved_orders SET status = 'completed', updated_at = ? WHERE id = ?", [
      later,
      target,
    ])
    expect(await ticketSyncService.syncPendingTickets()).toEqual({ ticketsSynced: 3, itemsSynced: 2 })
    expect(await readRemote(target)).toEqual(['completed', 500, 700])
  })

  test('without an answer its tickets wait, and so does a later split of one of them', async () => {
    const [target, source] = await mergeOffline()
    const payload = { ticketId: target, newTicketId: randomUUID(), moves: [{}], useRpcReplay: false }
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
    await keep({ ...ticket, updated_at: longSince }, [items[0]!])
    await keep(made, linesOf(made.id, 700))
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
