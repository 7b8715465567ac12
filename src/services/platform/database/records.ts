import type { SyncOperation, SyncStatus } from '@/types/sync'
import { maskSecrets } from '@/utils/mask-secrets'

import { randomUUID } from '../device/random'
import { findStoredSession } from '../stored-session'
import {
  checkIfTableExists,
  ensureDatabaseReady,
  executeSelectQuery,
  getCachedUserId,
  persistDebugLog,
  safeExecuteQuery,
  type SyncQueueItem,
  updateCurrentUserId,
} from './engine'
import { enqueue, insertWithOutbox } from './outbox'
import { deleteRow, insertRows, type Row, updateRow } from './rows'
import { writeTransaction } from './transaction'

// The signed-in owner

async function findSessionUserId(): Promise<string | null> {
  const cached = getCachedUserId()
  if (cached) return cached
  const userId = (await findStoredSession())?.user.id
  if (!userId) return null
  updateCurrentUserId(userId)
  return userId
}

/** Works offline too, while somebody is signed in on this device. */
export async function getCurrentUserId(): Promise<string | null> {
  const userId = await findSessionUserId()
  if (userId) return userId
  const [newest] = await executeSelectQuery<{ id: string }>(
    'SELECT id FROM auth_data ORDER BY updated_at DESC LIMIT 1',
  )
  if (!newest?.id) return null
  updateCurrentUserId(newest.id)
  return newest.id
}

// Reading

const userScopedTables = new Set([
  'payments',
  'pos_transactions',
  'pos_items',
  'pos_categories',
  'pos_transaction_items',
  'pos_units',
  'customers',
  'pos_taxes',
  'pos_tax_items',
])

/** Reads of some tables return only this owner's rows. */
const findScope = async (table: string): Promise<string | null> =>
  userScopedTables.has(table) ? findSessionUserId() : null

/** `where` and `orderBy` become part of the SQL, so never put a value into them. Values go into `values`. */
export async function queryRecords<Found = Row>(
  table: string,
  where = '',
  values: readonly unknown[] = [],
  orderBy = '',
  limit = 0,
): Promise<Found[]> {
  const conditions = where.trim() ? [where] : []
  const bound = [...values]
  const owner = await findScope(table)
  if (owner && !where.includes('user_id')) {
    conditions.push('user_id = ?')
    bound.push(owner)
  }
  let sql = `SELECT * FROM ${table}`
  if (conditions.length > 0) sql += ` WHERE ${conditions.map((condition) => `(${condition})`).join(' AND ')}`
  if (orderBy) sql += ` ORDER BY ${orderBy}`
  if (limit > 0) sql += ` LIMIT ${Math.floor(limit)}`
  return executeSelectQuery<Found>(sql, bound)
}

export async function getRecordById<Found = Row>(table: string, id: string | number): Promise<Found | null> {
  if (!table || !id) {
    console.error('Cannot get record: table name and id are required')
    return null
  }
  const owner = await findScope(table)
  const [record] = await executeSelectQuery<Found>(
    `SELECT * FROM ${table} WHERE id = ?${owner ? ' AND user_id = ?' : ''}`,
    owner ? [id, owner] : [id],
  )
  return record ?? null
}

// Writing: a row is stored together with its outbox row, or not at all

type Written<Fields> = Fields & { id: string; sync_status: SyncStatus }

/** False, with a message, when a value is missing. */
function isComplete(action: string, needed: { [name: string]: unknown }): boolean {
  const missing = Object.keys(needed).find((name) => !needed[name])
  if (missing) console.error(`Cannot ${action}: ${missing} is required`)
  return !missing
}

/** The stored row, or null when the table refused it. */
export async function insertRecord<Fields extends object>(
  table: string,
  record: Fields & { id?: string },
): Promise<Written<Fields> | null> {
  if (!isComplete('insert record', { table_name: table, data: record })) return null
  if (!(await ensureDatabaseReady())) {
    console.error('Database not ready, cannot insert record')
    return null
  }
  const row = { ...record, id: record.id || randomUUID(), sync_status: 'pending' as const }
  try {
    await writeTransaction((tx) => insertWithOutbox(tx, table, [row]))
    return row
  } catch (error) {
    console.error(`Error inserting record into ${table}:`, error)
    const shown = maskSecrets(row) as Row
    await persistDebugLog('error', 'insertRecord', `no rows affected for ${table}`, {
      tableName: table,
      recordId: row.id,
      columns: Object.keys(shown),
      values: Object.values(shown),
    })
    return null
  }
}

/**
 * The change is sent also when this device does not have the row. `loaded` is the row with which a form was opened. A
 * refresh may have changed it here since.
 */
export async function updateRecord<Fields extends object>(
  table: string,
  id: string,
  changes: Fields,
  loaded?: object,
): Promise<Written<Fields> | null> {
  if (!isComplete('update record', { table_name: table, id, data: changes })) return null
  const change = { ...changes, id, sync_status: 'pending' as const }
  try {
    await writeTransaction(async (tx) => {
      const deviceRow = await tx.first<Row>(`SELECT * FROM ${table} WHERE id = ?`, [id])
      const base = deviceRow && { ...deviceRow, ...loaded }
      await updateRow(tx, table, id, change)
      await enqueue(tx, [{ table_name: table, record_id: id, operation: 'update', data: change, base }])
    })
    return change
  } catch (error) {
    console.error(`Error updating record in ${table}:`, error)
    return null
  }
}

/** True also when this device does not have the row. */
export async function deleteRecord(table: string, id: string): Promise<boolean> {
  if (!isComplete('delete record', { table_name: table, id })) return false
  const data = await getRecordById(table, id)
  try {
    await writeTransaction(async (tx) => {
      await deleteRow(tx, table, id)
      await enqueue(tx, [{ table_name: table, record_id: id, operation: 'delete', data }])
    })
    return true
  } catch (error) {
    console.error(`Error deleting record from ${table}:`, error)
    return false
  }
}

// The outbox

export async function addToSyncQueue(
  table: string,
  recordId: string | number,
  operation: SyncOperation,
  data?: object | null,
): Promise<boolean> {
  if (!isComplete('add to sync queue', { table_name: table, record_id: recordId, operation })) return false
  try {
    await writeTransaction((tx) => enqueue(tx, [{ table_name: table, record_id: recordId, operation, data }]))
    return true
  } catch (error) {
    console.error('Error adding to sync queue:', error)
    return false
  }
}

export async function markSyncItemComplete(id: string): Promise<boolean> {
  if (!isComplete('mark sync item complete', { id })) return false
  try {
    await writeTransaction((tx) => updateRow(tx, 'sync_queue', id, { status: 'complete' }))
    return true
  } catch (error) {
    console.error('Error marking sync item complete:', error)
    return false
  }
}

/** Applies a queued change to this device's own tables. It is not sent. True when a row was written. */
export async function handleSyncQueueItem(item: SyncQueueItem): Promise<boolean> {
  const { table_name: table, record_id: id } = item
  const operation = item.operation.toUpperCase()
  try {
    return await writeTransaction(async (tx) => {
      if (operation === 'DELETE') {
        const isDeleted = (await deleteRow(tx, table, id)) > 0
        if (!isDeleted) console.warn(`DELETE operation had no effect for ${table} record ${id}`)
        return isDeleted
      }
      if (operation !== 'INSERT' && operation !== 'UPDATE') {
        console.warn(`Unknown operation type: ${item.operation}`)
        return false
      }
      const data = JSON.parse(item.data ?? '') as Row & { id: string }
      if (operation === 'UPDATE') return (await updateRow(tx, table, data.id, data)) > 0
      await insertRows(tx, table, [data])
      return true
    })
  } catch (error) {
    console.error(`Error processing sync item for ${table}:`, error)
    return false
  }
}

/** Applies the 50 oldest queued changes to this device's own tables and deletes them from the outbox, unsent. */
export async function findAndProcessSyncQueue(): Promise<void> {
  if (!(await checkIfTableExists('sync_queue'))) {
    console.warn('sync_queue table does not exist, skipping sync')
    return
  }
  const items = await executeSelectQuery<SyncQueueItem>(
    'SELECT * FROM sync_queue ORDER BY created_at LIMIT 50',
  )
  for (const item of items) {
    if (await handleSyncQueueItem(item))
      await safeExecuteQuery('DELETE FROM sync_queue WHERE id = ?', [item.id])
  }
}
