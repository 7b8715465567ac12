import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import { aCategory, anItem, aSnapshot, longAgo } from '@test/catalog'
import { aPayment, aPaymentItem, aSaleMovement } from '@test/sales'
import { commitCatalogSnapshot } from './catalog-commit'
import { executeSelectQuery, getCachedUserId, safeExecuteQuery, updateCurrentUserId } from './engine'
import { insertPayment } from './offline-payments'
import { enqueue, insertWithOutbox } from './outbox'
import { insertRecord } from './records'
import { insertRows } from './rows'
import { writeTransaction } from './transaction'
import { restoreUnsentRecords } from './unsent-records'
import { clearAllOfflineDatabaseData } from './wipe'

const [ali, bea] = [randomUUID(), randomUUID()]

/** A sale of one line. All its ids come from its reference. */
const sell = (reference: string, sync_status = 'pending') =>
  writeTransaction(async (tx) => {
    const payment = aPayment({ reference, sync_status })
    const id = await insertPayment(tx, payment)
    const data = { ...payment, id }
    await enqueue(tx, [{ table_name: 'payments', record_id: id, operation: 'insert', data }])
    await insertWithOutbox(tx, 'payment_items', [aPaymentItem({ payment_id: String(id), notes: reference })])
    return id
  })

/** Each stored sale with its number, its line and its names in the outbox. */
const readSales = () =>
  executeSelectQuery(
    `SELECT payments.id, reference, line.notes AS line,
       (SELECT json_extract(data, '$.reference') FROM sync_queue
        WHERE record_id = CAST(payments.id AS TEXT) AND json_extract(data, '$.id') = payments.id) AS queued,
       (SELECT json_extract(data, '$.notes') FROM sync_queue
        WHERE data LIKE '%"payment_id":"' || payments.id || '"%') AS queuedLine
     FROM payments LEFT JOIN payment_items line ON line.payment_id = CAST(payments.id AS TEXT)
     ORDER BY payments.id`,
  )
const sale = (id: number, reference: string) => ({
  id,
  reference,
  line: reference,
  queued: reference,
  queuedLine: reference,
})

const readIds = async (table: string) =>
  (await executeSelectQuery<{ id: string }>(`SELECT id FROM ${table} ORDER BY rowid`)).map(({ id }) => id)

async function countRows(): Promise<Record<string, number>> {
  const tables = await executeSelectQuery<{ name: string }>(
    `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT GLOB 'sqlite_*'`,
  )
  const counts = tables.map(async ({ name }) => {
    const [row] = await executeSelectQuery<{ count: number }>(`SELECT count(*) AS count FROM "${name}"`)
    return [name, row!.count] as const
  })
  return Object.fromEntries((await Promise.all(counts)).filter(([, count]) => count > 0))
}

beforeEach(() => {
  jest.spyOn(console, 'log').mockImplementation(() => undefined)
})
afterEach(async () => {
  await clearAllOfflineDatabaseData()
  await safeExecuteQuery('DELETE FROM unsent_records')
  jest.restoreAllMocks()
})

test('two owners in turn find their unsent sales again, also where another sale has taken the number', async () => {
  updateCurrentUserId(ali)
  await sell('ali-1')
  await sell('ali-sent', 'synced')
  await sell('ali-2')
  expect(await clearAllOfflineDatabaseData()).toBe(true)
  expect(getCachedUserId()).toBeNull()
  expect(Object.keys(await countRows())).toEqual(['unsent_records'])
  expect(await clearAllOfflineDatabaseData()).toBe(true)

  updateCurrentUserId(bea)
  expect(await restoreUnsentRecords(bea)).toBe(true)
  expect(await readSales()).toEqual([])
  await sell('bea-1')
  await clearAllOfflineDatabaseData()

  // Ali sells and signs out again before his first sales are restored.
  updateCurrentUserId(ali)
  await sell('ali-3')
  await clearAllOfflineDatabaseData()
  updateCurrentUserId(ali)
  await sell('ali-4')
  for (const _ of ['first', 'again']) {
    expect(await restoreUnsentRecords(ali)).toBe(true)
    expect(await readSales()).toEqual([
      sale(1, 'ali-4'),
      sale(2, 'ali-3'),
      sale(3, 'ali-1'),
      sale(5, 'ali-2'),
    ])
  }
  await clearAllOfflineDatabaseData()

  expect(await restoreUnsentRecords(bea)).toBe(true)
  expect(await readSales()).toEqual([sale(1, 'bea-1')])
})

test('everything that only this device knows comes back, and no copies of what the backend has', async () => {
  updateCurrentUserId(ali)
  const owned = { user_id: ali, created_at: longAgo }
  await commitCatalogSnapshot(
    aSnapshot({ userId: ali, items: [anItem(owned)], categories: [aCategory(owned)] }),
  )
  const id = () => randomUUID()
  const line = { item_id: id(), quantity: 1, price_per_unit: 33.333333333333336, total_price: 0.1 + 0.2 }
  const [open, settled] = [id(), id()]
  const unsent: Record<string, object[]> = {
    saved_orders: [{ id: open, ...owned, total_amount: 5, sync_status: 'synced' }],
    // One unsent line is enough to save the whole ticket.
    saved_order_items: [
      { id: id(), saved_order_id: open, ...line, sync_status: 'synced' },
      { id: id(), saved_order_id: open, ...line, sync_status: 'pending' },
    ],
    inventory_movements: [aSaleMovement()],
    ticket_action_events: [
      { id: id(), idempotency_key: id(), ticket_id: open, location_id: id(), action: 'bill_print' },
    ].map((event) => ({ ...event, created_at: longAgo, updated_at: longAgo, sync_status: 'conflict' })),
    pending_ticket_structure_ops: [
      {
        id: id(),
        op_type: 'merge',
        payload: '{}',
        ticket_ids: '[]',
        created_at: longAgo,
        updated_at: longAgo,
      },
    ],
    offline_clock_sessions: [{ id: id(), team_member_id: id() }],
    offline_shift_logs: [{ id: id(), team_member_id: id() }],
    offline_clock_events: [{ id: id(), team_member_id: id(), action: 'clock_in', event_time: longAgo }],
  }
  const sent: Record<string, object[]> = {
    saved_orders: [{ id: settled, ...owned, total_amount: 5, sync_status: 'synced' }],
    inventory_movements: [aSaleMovement({ sync_status: 'synced' })],
    offline_clock_sessions: [{ id: id(), sync_status: 'synced' }],
  }
  await writeTransaction(async (tx) => {
    for (const rows of [unsent, sent]) {
      for (const [table, list] of Object.entries(rows)) await insertRows(tx, table, list)
    }
  })
  await insertRecord('customers', { first_name: 'Asha', ...owned })
  await insertRecord('pos_categories', { name: 'Made offline', ...owned })
  const tables = [...Object.keys(unsent), 'customers', 'sync_queue']
  const readAll = () =>
    Promise.all(tables.map((table) => executeSelectQuery(`SELECT * FROM ${table} ORDER BY rowid`)))
  await safeExecuteQuery('DELETE FROM debug_logs')
  const isUnsent = (row: object) =>
    Object.values(sent).every((rows) =>
      rows.every((one) => (one as { id: string }).id !== (row as { id: string }).id),
    )
  const before = (await readAll()).map((rows) => rows.filter(isUnsent))

  // By then the session has ended. The catalog tells who the owner is.
  updateCurrentUserId(null)
  await clearAllOfflineDatabaseData()
  expect(await restoreUnsentRecords(ali)).toBe(true)

  expect(await readAll()).toEqual(before)
  expect(await executeSelectQuery('SELECT name FROM pos_categories')).toEqual([{ name: 'Made offline' }])
  expect(Object.keys(await countRows()).sort()).toEqual(
    [...tables, 'catalog_touched', 'pos_categories'].sort(),
  )
})

test('a ticket that is open here again keeps its lines', async () => {
  updateCurrentUserId(ali)
  const ticket = { id: randomUUID(), user_id: ali, total_amount: 1 }
  const line = {
    saved_order_id: ticket.id,
    item_id: randomUUID(),
    quantity: 1,
    price_per_unit: 1,
    total_price: 1,
  }
  const save = (id: string) =>
    writeTransaction(async (tx) => {
      await insertRows(tx, 'saved_orders', [ticket])
      await insertRows(tx, 'saved_order_items', [{ id, ...line }])
    })
  await save('old')
  await clearAllOfflineDatabaseData()
  await save('new')
  await restoreUnsentRecords(ali)
  expect(await readIds('saved_order_items')).toEqual(['new'])
})

test('what cannot be set aside is not wiped', async () => {
  jest.spyOn(console, 'error').mockImplementation(() => undefined)
  updateCurrentUserId(ali)
  await sell('ali-1')
  await safeExecuteQuery(
    `CREATE TRIGGER full BEFORE INSERT ON unsent_records WHEN NEW.table_name = 'sync_queue'
     BEGIN SELECT RAISE(FAIL, 'disk is full'); END`,
  )
  expect(await clearAllOfflineDatabaseData()).toBe(false)
  expect(await readSales()).toEqual([sale(1, 'ali-1')])
  expect(await readIds('unsent_records')).toEqual([])
  await safeExecuteQuery('DROP TRIGGER full')
})
