import type { SyncOperation } from '@/types/sync'

import { randomUUID } from '../device/random'
import type { SqliteConnection } from '../device/sqlite-driver'
import { executeSelectQuery, type SyncQueueItem } from './engine'
import { insertRows } from './rows'
import { isStockLeftBySale, isVariationEdit, nextStockSequence } from './stock-sequence'

export interface LocalChange {
  table_name: string
  record_id: string | number
  operation: SyncOperation
  /** The whole new row, or the changed fields. */
  data?: object | null
  /** The row before the change. It shows later what was changed here and what elsewhere. */
  base?: object | null
}

/** Call it in the transaction that makes the changes. A change without its outbox row would never be sent. */
export async function enqueue(
  tx: SqliteConnection,
  changes: readonly LocalChange[],
  now = new Date(),
): Promise<void> {
  const rows = changes.map(({ table_name, record_id, operation, data, base }) => ({
    id: randomUUID(),
    table_name,
    record_id: String(record_id),
    operation,
    data: data ? JSON.stringify(data) : null,
    created_at: now.toISOString(),
    status: 'pending',
    base: base ? JSON.stringify(base) : null,
    sequence: 0,
  }))
  const edits = rows.filter(isVariationEdit)
  const sequence = edits.length > 0 ? await nextStockSequence(tx) : 0
  for (const edit of edits) edit.sequence = sequence
  await insertRows(tx, 'sync_queue', rows)
}

/**
 * The changes of these tables that wait to be sent, in the order in which they were made. Without `tx`, a read that
 * fails returns none.
 */
export async function listWaitingChanges(
  tables: readonly string[],
  tx?: SqliteConnection,
): Promise<SyncQueueItem[]> {
  const sql = `SELECT * FROM sync_queue
    WHERE status = 'pending' AND table_name IN (SELECT value FROM json_each(?)) ORDER BY rowid`
  const values = [JSON.stringify(tables)]
  const items = await (tx
    ? tx.all<SyncQueueItem>(sql, values)
    : executeSelectQuery<SyncQueueItem>(sql, values))
  return items.filter((item) => !isStockLeftBySale(item))
}

/** Writes new rows and queues them to be sent. */
export async function insertWithOutbox(
  tx: SqliteConnection,
  table: string,
  rows: readonly { id: string | number }[],
  now?: Date,
): Promise<void> {
  await insertRows(tx, table, rows)
  await enqueue(
    tx,
    rows.map((row) => ({ table_name: table, record_id: row.id, operation: 'insert', data: row })),
    now,
  )
}
