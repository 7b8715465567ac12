import type { SyncOperation } from '@/types/sync'

import { randomUUID } from '../device/random'
import type { SqliteConnection } from '../device/sqlite-driver'
import { insertRows } from './rows'

export interface LocalChange {
  table_name: string
  record_id: string | number
  operation: SyncOperation
  /** The whole new row, or the changed fields. */
  data?: object | null
}

/** Belongs into the transaction that makes the changes: a change without its outbox row never leaves the device. */
export function enqueue(
  tx: SqliteConnection,
  changes: readonly LocalChange[],
  now = new Date(),
): Promise<void> {
  const rows = changes.map(({ table_name, record_id, operation, data }) => ({
    id: randomUUID(),
    table_name,
    record_id: String(record_id),
    operation,
    data: data ? JSON.stringify(data) : null,
    created_at: now.toISOString(),
    status: 'pending',
  }))
  return insertRows(tx, 'sync_queue', rows)
}

/** Writes new rows, each with its id, together with their way to the backend. */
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
