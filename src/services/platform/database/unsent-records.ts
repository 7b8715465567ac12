import { parseJsonRecord } from '@/utils/json'

import type { SqliteConnection } from '../device/sqlite-driver'
import { executeSelectQuery } from './engine'
import { columnsOf, insertRows, type Row } from './rows'
import { writeTransaction } from './transaction'

const isUnsent = `sync_status IS NOT 'synced'`
const isUnfinishedSale = `${isUnsent} OR missing_links > 0`
const isQueued = `status IS NOT 'complete'`

// A ticket is restored with all of its lines, so all are saved.
const unsentTickets = `
  SELECT id FROM saved_orders WHERE ${isUnsent}
  UNION SELECT saved_order_id FROM saved_order_items WHERE ${isUnsent}`

/**
 * Tables of records that begin on this device, and the condition for the unsent ones. In other tables `sync_status`
 * is also "pending" on plain copies of the backend's rows.
 */
const unsentRows: Record<string, string> = {
  payments: isUnfinishedSale,
  payment_items: `payment_id IN (SELECT CAST(id AS TEXT) FROM payments WHERE ${isUnfinishedSale})`,
  inventory_movements: isUnsent,
  saved_orders: `id IN (${unsentTickets})`,
  saved_order_items: `saved_order_id IN (${unsentTickets})`,
  ticket_action_events: isUnsent,
  pending_ticket_structure_ops: isUnsent,
  pending_ticket_completions: 'true',
  offline_clock_sessions: isUnsent,
  offline_shift_logs: isUnsent,
  offline_clock_events: isUnsent,
  sync_queue: isQueued,
}

/**
 * Rows of these tables name their account. A sale that ends just after its owner's sign-out is among the next
 * account's rows, but belongs to the first.
 */
const ownedTables = ['payments', 'payment_items', 'inventory_movements', 'print_jobs']

/** Copies what only this device has to a table that a sign-out does not empty. */
export async function keepUnsentRecords(
  tx: SqliteConnection,
  userId: string,
  now = new Date(),
): Promise<void> {
  const made = await tx.all<{ name: string }>(
    `SELECT DISTINCT table_name AS name FROM sync_queue
     WHERE ${isQueued} AND lower(operation) = 'insert' AND table_name IN (SELECT name FROM sqlite_master)`,
  )
  const madeHere = `id IN (SELECT record_id FROM sync_queue WHERE ${isQueued} AND lower(operation) = 'insert')`
  const conditions = { ...Object.fromEntries(made.map(({ name }) => [name, madeHere])), ...unsentRows }
  for (const [table, condition] of Object.entries(conditions))
    await keepRows(tx, table, condition, userId, now)
}

async function keepRows(tx: SqliteConnection, table: string, condition: string, userId: string, now: Date) {
  const fields = [...(await columnsOf(tx, table))].map((column) => `'${column}', ${exact(column)}`)
  const owner = ownedTables.includes(table) ? 'COALESCE(user_id, ?)' : '?'
  await tx.run(
    `INSERT INTO unsent_records (id, user_id, table_name, row, created_at)
     SELECT lower(hex(randomblob(16))), ${owner}, ?, json_object(${fields.join(', ')}), ?
     FROM ${table} WHERE ${condition} ORDER BY rowid`,
    [userId, table, now.toISOString()],
  )
}

/** Sets other accounts' kitchen tickets aside at a sign-in. Those without an account, from an earlier version, stay. */
export async function keepForeignPrintJobs(
  tx: SqliteConnection,
  userId: string,
  now = new Date(),
): Promise<void> {
  await tx.run('UPDATE print_jobs SET user_id = NULL WHERE user_id = ?', [userId])
  await keepRows(tx, 'print_jobs', 'user_id IS NOT NULL', userId, now)
  await tx.run('DELETE FROM print_jobs WHERE user_id IS NOT NULL')
  await tx.run('UPDATE print_jobs SET user_id = ?', [userId])
}

/** How many unsent sales this user has on this device, from earlier sign-outs too. */
export async function countUnsentSales(userId: string): Promise<number> {
  const [row] = await executeSelectQuery<{ count: number }>(
    `SELECT count(*) AS count FROM (
       SELECT user_id, sync_status FROM payments
       UNION ALL
       SELECT user_id, row ->> 'sync_status' FROM unsent_records WHERE table_name = 'payments'
     ) WHERE user_id = ? AND sync_status IS NOT 'synced'`,
    [userId],
  )
  return row?.count ?? 0
}

/** SQLite writes only 15 digits of a number into JSON, which may change an amount. */
const exact = (column: string) =>
  `CASE typeof(${column}) WHEN 'real' THEN json(printf('%!.17g', ${column})) ELSE ${column} END`

/**
 * Restores what this owner had not sent at earlier sign-outs. Call it at sign-in, before anything is sold or sent.
 * When it returns false, nothing is lost, and the next sign-in tries again.
 */
export async function restoreUnsentRecords(userId: string): Promise<boolean> {
  try {
    await writeTransaction(async (tx) => {
      // Sale numbers start again at 1 after each sign-out, so each sign-out's records are restored by themselves. The
      // newest come first: when two have the same record, the later version stays.
      const wipes = await tx.all<{ created_at: string }>(
        `SELECT created_at FROM unsent_records WHERE user_id = ? GROUP BY created_at ORDER BY max(rowid) DESC`,
        [userId],
      )
      for (const wipe of wipes) await restoreWipe(tx, userId, wipe.created_at)
      await tx.run('DELETE FROM unsent_records WHERE user_id = ?', [userId])
    })
    return true
  } catch (error) {
    console.error('[Database] Failed to restore unsent records:', error)
    return false
  }
}

async function restoreWipe(tx: SqliteConnection, userId: string, createdAt: string) {
  const wipe = [userId, createdAt]
  const shift = await findNumberShift(tx, wipe)
  const openTickets = await tx.all<{ id: unknown }>('SELECT id FROM saved_orders')
  const newerTickets = new Set(openTickets.map(({ id }) => id))
  const tables = await tx.all<{ name: string }>(
    `SELECT table_name AS name FROM unsent_records WHERE user_id = ? AND created_at = ?
     GROUP BY table_name ORDER BY min(rowid)`,
    wipe,
  )
  for (const { name } of tables) {
    const saved = await tx.all<{ row: string }>(
      'SELECT row FROM unsent_records WHERE user_id = ? AND created_at = ? AND table_name = ? ORDER BY rowid',
      [...wipe, name],
    )
    const rows = saved.map(({ row }) => shiftSaleNumber(name, JSON.parse(row) as Row, shift))
    // A line that was since removed from its ticket must not come back.
    const current = rows.filter(
      (row) => name !== 'saved_order_items' || !newerTickets.has(row.saved_order_id),
    )
    await insertRows(tx, name, current, 'ON CONFLICT DO NOTHING')
  }
}

/** By how much to raise the numbers of these sales, because another sale here has one of them. */
async function findNumberShift(tx: SqliteConnection, wipe: string[]): Promise<number> {
  const taken = await tx.first(
    `SELECT 1 FROM unsent_records JOIN payments ON payments.id = json_extract(row, '$.id')
     WHERE unsent_records.user_id = ? AND unsent_records.created_at = ? AND table_name = 'payments' LIMIT 1`,
    wipe,
  )
  if (!taken) return 0
  const last = await tx.first<{ id: number }>('SELECT max(id) AS id FROM payments')
  return last?.id ?? 0
}

/** Raises the number in a sale, its lines and their outbox rows. */
function shiftSaleNumber(table: string, row: Row, shift: number): Row {
  const moved = (number: unknown) => Number(number) + shift
  if (shift === 0) return row
  if (table === 'payments') return { ...row, id: moved(row.id) }
  if (table === 'payment_items' && row.payment_id)
    return { ...row, payment_id: String(moved(row.payment_id)) }
  if (table !== 'sync_queue') return row
  const { table_name, record_id } = row
  const data = parseJsonRecord(row.data)
  return {
    ...row,
    record_id: table_name === 'payments' ? String(moved(record_id)) : record_id,
    data: data ? JSON.stringify(shiftSaleNumber(String(table_name), data, shift)) : row.data,
  }
}
