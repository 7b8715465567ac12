import type { SyncQueueItem } from '@/services/platform/database/engine'
import { enqueue, type LocalChange } from '@/services/platform/database/outbox'
import { columnsOf, insertRows } from '@/services/platform/database/rows'
import { isStockLeftBySale } from '@/services/platform/database/stock-sequence'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

/** Writes the same fields to all the ids, in new rows or in present ones. */
export interface CatalogChange {
  table: 'pos_items' | 'pos_variations'
  ids: readonly string[]
  fields: object
  /** What a form was opened with: a refresh may have replaced it here since. */
  loaded?: object
  isNew?: boolean
}

async function updateRows(tx: SqliteConnection, table: string, ids: readonly string[], fields: object) {
  const columns = await columnsOf(tx, table)
  const stored = Object.entries(fields).filter(([field, value]) => columns.has(field) && value !== undefined)
  await tx.run(
    `UPDATE ${table} SET ${stored.map(([field]) => `${field} = ?`).join(', ')}
     WHERE id IN (SELECT value FROM json_each(?))`,
    [...stored.map(([, value]) => value), JSON.stringify(ids)],
  )
}

/** Call it before the rows are changed: the outbox also stores what each of them was. */
async function toLocalChanges(tx: SqliteConnection, change: CatalogChange): Promise<LocalChange[]> {
  const { table, ids, fields, loaded, isNew } = change
  const rows = await tx.all<{ id: string }>(
    `SELECT * FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(isNew ? [] : ids)],
  )
  const before = new Map(rows.map((row) => [row.id, row]))
  return ids.map((id) => ({
    table_name: table,
    record_id: id,
    operation: isNew ? 'insert' : 'update',
    data: { ...fields, id },
    base: before.has(id) ? { ...before.get(id), ...loaded } : undefined,
  }))
}

/** Those whose record has an older change waiting in the outbox, which would undo them once it is sent. */
async function findOvertaken(tx: SqliteConnection, changes: readonly LocalChange[]): Promise<LocalChange[]> {
  const waiting = await tx.all<SyncQueueItem>(
    `SELECT * FROM sync_queue
     WHERE status = 'pending' AND record_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(changes.map(({ record_id }) => record_id))],
  )
  const records = new Set(waiting.filter((item) => !isStockLeftBySale(item)).map((item) => item.record_id))
  return changes.filter(({ record_id }) => records.has(String(record_id)))
}

/**
 * Changes this device's catalog, and sends the changes through the outbox unless the backend has them. If it has, a
 * failure here leaves only a stale copy, until the next refresh.
 */
export async function changeLocally(changes: readonly CatalogChange[], isSent: boolean): Promise<void> {
  const sync_status = isSent ? 'synced' : 'pending'
  try {
    await writeTransaction(async (tx) => {
      const queued: LocalChange[] = []
      for (const change of changes) {
        const { table, ids, fields, isNew } = change
        queued.push(...(await toLocalChanges(tx, change)))
        const rows = ids.map((id) => ({ ...fields, id, sync_status }))
        // A refresh may have brought the new row meanwhile.
        if (isNew) await insertRows(tx, table, rows, 'ON CONFLICT DO NOTHING')
        else await updateRows(tx, table, ids, { ...fields, sync_status })
      }
      await enqueue(tx, isSent ? await findOvertaken(tx, queued) : queued)
    })
  } catch (error) {
    if (!isSent) throw error
    console.error('Error repeating a catalog change locally:', error)
  }
}
