/*
 * Puts changes into the queue on the device, sends them to a backend, and compares three things:
 * the counts that a run returns, the rows on the backend and what is left in the queue. A test
 * that needs a failure arranges it with `failNext` before the run that is to meet it. All tests
 * share one signed-in owner. Times are set by hand where the order of changes or their age decides
 * the outcome.
 */
import { failNext, goOnline, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { aSaleMovement } from '@test/sales'
import { syncPendingInventoryMovements } from '@/services/domain/payments/inventory-sync'
import { executeSelectQuery, safeExecuteQuery, type SyncQueueItem } from '@/services/platform/database/engine'
import { enqueue, type LocalChange } from '@/services/platform/database/outbox'
import { insertRows } from '@/services/platform/database/rows'
import { nextStockSequence } from '@/services/platform/database/stock-sequence'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'

import { getCatalogSyncQueueStatus, syncPendingCatalogMutations } from './catalog-sync-service'
import { pruneSettledChanges, sendOutbox } from './send-outbox'

/**
 * Set once before all tests. Rows made here belong to this owner, and `failNext` is told whose
 * request is to fail.
 */
let userId: string

beforeAll(async () => {
  userId = await signInNewOwner()
})
beforeEach(() => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(async () => {
  await goOnline()
  // The stock test leaves sales on the device, and a later run could try to send them.
  await safeExecuteQuery('DELETE FROM inventory_movements')
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

/**
 * `at(10)` is 8:10 UTC on a fixed day, so a test can say which of two changes is the later one.
 */
const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 8, minute))

/**
 * Writes only the row of the queue; the record itself is not touched on the device. The cast lets
 * a test queue what the types forbid, such as the operation 'upsert'. `now` is for tests in which
 * the age or order of the queued change matters.
 */
const queue = (
  table_name: string,
  record_id: string,
  operation: string,
  data: object | null = {},
  now?: Date,
) => writeTransaction((tx) => enqueue(tx, [{ table_name, record_id, operation, data } as LocalChange], now))

/**
 * By `rowid`, so the rows come in the order in which they were queued.
 */
const readQueue = () => executeSelectQuery<SyncQueueItem>('SELECT * FROM sync_queue ORDER BY rowid')

/**
 * Goes straight to the backend, past the queue. It throws, so that a failed preparation does not
 * look like a failed sync.
 */
async function addCategory(over: object = {}): Promise<string> {
  const id = randomUUID()
  const { error } = await supabase.from('pos_categories').insert({ id, name: 'Breads', ...over })
  if (error) throw error
  return id
}

const readCategory = async (id: string) =>
  (await supabase.from('pos_categories').select().eq('id', id).maybeSingle()).data

/** An item of the backend with ten pieces in stock, last changed at 8:10. */
async function stockTen(): Promise<string> {
  // The item has to be there first, because the variation refers to it by `item_id`.
  const [itemId, id] = [randomUUID(), randomUUID()]
  await supabase.from('pos_items').insert({ id: itemId, name: 'Soda' })
  const { error } = await supabase
    .from('pos_variations')
    .insert({ id, item_id: itemId, price: 5, stock_quantity: 10, updated_at: at(10).toISOString() })
  if (error) throw error
  return id
}

const readVariation = async (id: string) =>
  (await supabase.from('pos_variations').select('price, stock_quantity, updated_at').eq('id', id).single())
    .data!

/**
 * Spread into an expectation, it makes `toEqual` check that the counts not named are zero.
 */
const done = { pending: 0, completed: 0, failed: 0, superseded: 0 }

test('what was made, changed and deleted here happens on the backend, flags as true and false', async () => {
  const [made, gone] = [randomUUID(), await addCategory()]
  const row = { id: made, name: 'Cakes', user_id: userId, is_active: 1, sync_status: 'pending' }
  // The colour is only in the row on the device, not in the queued data. Since the backend is
  // expected to have it, an insert must take in what the stored row holds.
  await writeTransaction((tx) => insertRows(tx, 'pos_categories', [{ ...row, tile_color: '#801cfc' }]))
  await queue('pos_categories', made, 'insert', row)
  await queue('pos_categories', made, 'UPDATE', { id: made, is_active: 0, sync_status: 'pending' })
  await queue('pos_categories', gone, 'delete', null)
  // A payment is no catalog edit. It must neither be sent nor counted: three changes are completed
  // and this one stays in the queue.
  await queue('payments', '1', 'insert')

  expect(await syncPendingCatalogMutations()).toEqual({ ...done, completed: 3 })
  expect(await readCategory(made)).toMatchObject({ name: 'Cakes', is_active: false, tile_color: '#801cfc' })
  expect(await readCategory(gone)).toBeNull()
  expect((await readQueue()).map(({ table_name }) => table_name)).toEqual(['payments'])
})

test('after a lost connection the later changes of the same record wait; others go on', async () => {
  const [first, second] = [await addCategory(), await addCategory()]
  await queue('pos_categories', first, 'update', { name: 'Old name' })
  await queue('pos_categories', first, 'update', { name: 'New name' })
  await queue('pos_categories', second, 'update', { name: 'Drinks' })
  // Only the first request for this category is dropped. If its second edit were sent all the
  // same, a later run would put 'Old name' over 'New name'.
  await failNext(userId, 'PATCH', `pos_categories?id=eq.${first}`, 'drop')

  // Of three changes one arrives. `pending` covers both that are left, the dropped one and the one
  // behind it, while `failed` counts only the one that was tried.
  expect(await syncPendingCatalogMutations()).toEqual({ pending: 2, completed: 1, failed: 1, superseded: 0 })
  expect(await readCategory(first)).toMatchObject({ name: 'Breads' })
  expect(await readCategory(second)).toMatchObject({ name: 'Drinks' })

  expect(await syncPendingCatalogMutations()).toEqual({ ...done, completed: 2 })
  expect(await readCategory(first)).toMatchObject({ name: 'New name' })
})

test('an edit is given up after five refusals, never for a backend out of reach', async () => {
  const [refused, unlucky] = [await addCategory(), await addCategory()]
  // This is no valid id, so the backend refuses the edit in each run.
  await queue('pos_categories', refused, 'update', { parent_id: 'no id' })
  await queue('pos_categories', unlucky, 'update', { name: 'Snacks' })
  for (let run = 1; run <= 5; run++) {
    // Runs 1, 3 and 5 lose the connection, runs 2 and 4 get a 403. Neither may use up a try, so
    // `retry_count` of this edit is still 0 after five runs.
    await failNext(userId, 'PATCH', `pos_categories?id=eq.${unlucky}`, run % 2 ? 'drop' : 403)
    // The fifth run returns the same counts, although the refused edit is given up in it:
    // `pending` here is what did not arrive, not what will be tried again.
    expect(await syncPendingCatalogMutations()).toMatchObject({ pending: 2, failed: 2 })
  }
  expect(await readQueue()).toMatchObject([
    { status: 'failed', retry_count: 5, last_error: expect.stringContaining('invalid input') },
    { status: 'pending', retry_count: 0 },
  ])
  expect(await getCatalogSyncQueueStatus()).toEqual({ pending: 1, failed: 1 })
  // Only the unlucky edit is sent now. One that was given up stays in the queue as 'failed' and is
  // not tried again.
  expect(await syncPendingCatalogMutations()).toEqual({ ...done, completed: 1 })
})

// The stored error is cut to 1000 characters: the words before the operation take 31, which leaves
// room for 969 of the 2000 letters.
test.each([
  { why: 'an unknown operation', operation: 'upsert', error: 'Unsupported catalog operation: upsert' },
  { why: 'a long text', operation: 'x'.repeat(2000), error: /^Unsupported catalog operation: x{969}$/ },
])('a failure stays with its row: $why', async ({ operation, error }) => {
  await queue('pos_items', randomUUID(), operation)
  expect(await syncPendingCatalogMutations()).toMatchObject({ failed: 1 })
  const [row] = await readQueue()
  expect(row!.last_error).toMatch(error)
})

// The backend's stock dates from 8:10. A count from 8:11 or from 8:10 itself replaces the 10 by
// 50. One from 8:09 leaves the 10, but its new price of 7 is still sent.
test.each([
  { why: 'newer here', minute: 11, sent: { price: 7, stock_quantity: 50 }, superseded: 0 },
  { why: 'equally old', minute: 10, sent: { price: 7, stock_quantity: 50 }, superseded: 0 },
  {
    why: 'older here',
    minute: 9,
    // Hardly moved: an edit that waits behind this one must not look outdated.
    sent: { price: 7, stock_quantity: 10, updated_at: '2026-01-01T08:10:00.001+00:00' },
    superseded: 1,
  },
])('a counted stock, $why, with a new price', async ({ minute, sent, superseded }) => {
  const id = await stockTen()
  await queue('pos_variations', id, 'update', {
    id,
    price: 7,
    stock_quantity: 50,
    updated_at: at(minute).toISOString(),
  })
  // The older count is both completed and superseded: the price went through and the stock did
  // not. The change leaves the queue either way.
  expect(await syncPendingCatalogMutations()).toEqual({ ...done, completed: 1, superseded })
  expect(await readVariation(id)).toMatchObject(sent)
  expect(await readQueue()).toEqual([])
})

test('sales and counts of one variation reach the backend in the order in which they happened', async () => {
  const id = await stockTen()
  // One transaction stores the movement, takes its sequence number and queues the new stock, so
  // none of them can exist without the others.
  const sell = (minute: number, left: number) =>
    writeTransaction(async (tx) => {
      const time = at(minute)
      const movement = { variation_id: id, quantity_delta: -2, created_at: time.toISOString() }
      await insertRows(tx, 'inventory_movements', [
        aSaleMovement({ ...movement, user_id: userId, sequence: await nextStockSequence(tx) }),
      ])
      const data = { id, stock_quantity: left, updated_at: time.toISOString() }
      await enqueue(tx, [{ table_name: 'pos_variations', record_id: id, operation: 'update', data }], time)
    })
  // The stock should go from 10 to 8 by the first sale, to 50 by the count and to 48 by the last
  // sale. If both sales arrived after the count, it would end at 46.
  await sell(20, 8)
  const count = { id, stock_quantity: 50, updated_at: at(30).toISOString(), sync_status: 'pending' }
  await queue('pos_variations', id, 'update', count, at(30))
  await sell(40, 48)

  // The first sale fails to arrive. The count waits for it, or the sale would lower what was counted; the last sale
  // waits for the count.
  await failNext(userId, 'POST', 'rpc/record_inventory_movements', 'drop')
  // The dropped request is one for sales, yet the catalog run meets it: it sends the earlier sales
  // before a count, and holds the count back when they fail.
  expect(await syncPendingCatalogMutations()).toMatchObject({ pending: 1, failed: 1 })
  // `pending` includes the sale that was just sent. Two were waiting and one went; in the next run
  // one was waiting and it went.
  expect(await syncPendingInventoryMovements(userId)).toEqual({ synced: 1, pending: 2 })
  expect(await readVariation(id)).toMatchObject({ stock_quantity: 8 })

  expect(await syncPendingCatalogMutations()).toEqual({ ...done, completed: 1 })
  expect(await syncPendingInventoryMovements(userId)).toEqual({ synced: 1, pending: 1 })
  expect(await readVariation(id)).toMatchObject({ stock_quantity: 48 })
  expect(await getCatalogSyncQueueStatus()).toEqual({ pending: 0, failed: 0 })
})

test('a customer saved offline arrives without the totals that the backend counts itself', async () => {
  const id = randomUUID()
  // The 3 visits are queued with the customer, but the backend has to end up with its own 0. The
  // flag 1 must arrive as true.
  const customer = { id, first_name: 'Asha', user_id: userId, subscribe_to_marketing: 1, total_visits: 3 }
  await writeTransaction((tx) => insertRows(tx, 'customers', [customer]))
  await queue('customers', id, 'insert', customer)
  expect(await sendOutbox(['customers'])).toEqual({ ...done, completed: 1 })
  const { data } = await supabase.from('customers').select().eq('id', id).single()
  expect(data).toMatchObject({ first_name: 'Asha', subscribe_to_marketing: true, total_visits: 0 })
})

test('settled rows go after a week', async () => {
  for (const minute of [0, 1]) await queue('payments', String(minute), 'insert', {}, at(minute))
  // This settles each row in the queue, so the unsent one can only be added afterwards.
  await safeExecuteQuery("UPDATE sync_queue SET status = 'complete'")
  await queue('payments', 'unsent', 'insert', {}, at(0))
  // The moment is exactly a week after the second row. The first is a minute older and goes, the
  // second just stays. The unsent one is as old as the first, but is kept because it is not
  // settled.
  await pruneSettledChanges(new Date(at(1).getTime() + 7 * 24 * 3600 * 1000))
  expect((await readQueue()).map(({ record_id }) => record_id)).toEqual(['1', 'unsent'])
})
