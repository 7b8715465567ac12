import { type CatalogTableName, catalogTables } from '@/services/platform/database/catalog-tables'
import { asSqlBoolean } from '@/services/platform/database/engine'
import { columnsOf, inChunks, jsonRows, type Row } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { SyncStatus } from '@/types/sync'

// How the catalog services read and write: the backend first, this device's copy where it cannot answer

// The copy on the device

const neverUpdated = ['id', 'user_id', 'created_at']

async function upsertCopies(
  tx: SqliteConnection,
  table: string,
  rows: readonly object[],
  syncStatus: SyncStatus,
) {
  const tableColumns = await columnsOf(tx, table)
  const columns = Object.keys(rows[0] ?? {}).filter(
    (field) => field !== 'sync_status' && tableColumns.has(field),
  )
  const updated = [...columns, 'sync_status'].filter((column) => !neverUpdated.includes(column))
  const values = rows.map((row) => columns.map((column) => (row as Row)[column]))
  await tx.run(
    `${jsonRows}
    INSERT INTO ${table} (${columns.join(', ')}, sync_status)
    SELECT ${columns.map((_, index) => `row ->> ${index}`).join(', ')}, ? FROM sent
    WHERE row ->> ${columns.indexOf('id')} NOT IN
      (SELECT record_id FROM sync_queue WHERE table_name = ? AND status = 'pending')
    ON CONFLICT (id) DO UPDATE SET ${updated.map((column) => `${column} = excluded.${column}`).join(', ')}`,
    [JSON.stringify(values), syncStatus, table],
  )
}

/**
 * Copies rows of the backend into the local table of the same name. All rows have the fields of the first, and fields
 * without a column are left out. A row whose local edit still waits in the outbox stays as it is. False when the copy
 * failed, which is no reason to fail the read.
 */
export async function cacheRows(
  table: string,
  rows: readonly { id: string }[],
  syncStatus: SyncStatus = 'pending',
): Promise<boolean> {
  try {
    // One transaction a chunk: a sale made meanwhile does not wait for a whole catalog.
    for (const some of inChunks(rows)) {
      await writeTransaction((tx) => upsertCopies(tx, table, some, syncStatus))
    }
    return true
  } catch (error) {
    console.error(`Error caching ${table} locally:`, error)
    return false
  }
}

/**
 * Rows of this device as the backend would answer them: here, flags are stored as 0 and 1. Changes the rows in place,
 * because a catalog has tens of thousands.
 */
export function fromLocalRows<Found>(table: CatalogTableName, rows: Row[]): Found[] {
  const flags = Object.entries(catalogTables[table].flags)
  for (const row of rows) {
    for (const [flag, missing] of flags) row[flag] = asSqlBoolean(row[flag], missing) === 1
  }
  return rows as Found[]
}

// Errors

interface Answer<Data> {
  data: Data
  error: { message: string } | null
}

/**
 * What the backend answered. An error is logged after the words of `failure` and thrown: as it is, or as a
 * new one that begins with `thrownAs`.
 */
export function dataOf<Data>({ data, error }: Answer<Data>, failure: string, thrownAs?: string) {
  if (!error) return data as NonNullable<Data>
  console.error(failure, error)
  throw thrownAs ? new Error(`${thrownAs}: ${error.message}`) : error
}

// Ids

export const generateUUID = randomUUID

export const isValidUUID = (text: string): boolean => /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(text)
