import { parseJsonRecord } from '@/utils/json'

import type { SqliteConnection } from '../device/sqlite-driver'
import { type CatalogTableName, catalogTables } from './catalog-tables'
import type { SyncQueueItem } from './engine'
import type { Row } from './rows'

export interface PendingCatalogMutation {
  operation: string
  data: Row
}

export type PendingMutations = ReadonlyMap<string, PendingCatalogMutation>

export interface CatalogRow {
  id: string
  updated_at?: string | null
}

export const catalogMutationKey = (table: string, id: string) => `${table}:${id}`

const isDelete = (mutation: PendingCatalogMutation) => mutation.operation.toLowerCase() === 'delete'
const timeOf = (value: unknown) => (typeof value === 'string' ? Date.parse(value) : NaN)

/** Whether the backend's row was changed after the edit. Without two times to compare, the edit stands. */
export const isPendingCatalogMutationSuperseded = (
  updatedAt: unknown,
  mutation: PendingCatalogMutation,
): boolean => !isDelete(mutation) && timeOf(updatedAt) > timeOf(mutation.data.updated_at)

/** The row as this device should hold it, or null when it was deleted here. */
export function mergePendingCatalogMutation<Fetched extends CatalogRow>(
  table: string,
  row: Fetched,
  pending: PendingMutations,
): Fetched | null {
  const mutation = pending.get(catalogMutationKey(table, row.id))
  if (!mutation) return row
  if (isDelete(mutation)) return null
  if (isPendingCatalogMutationSuperseded(row.updated_at, mutation)) return row
  return { ...row, ...mutation.data, id: row.id }
}

/** A price changed here must survive the stock change of a sale that was queued after it. */
function combine(earlier: PendingCatalogMutation | undefined, later: PendingCatalogMutation) {
  if (!earlier || isDelete(earlier) || isDelete(later)) return later
  return { ...later, data: { ...earlier.data, ...later.data } }
}

function readMutation({ table_name, operation, data }: SyncQueueItem): PendingCatalogMutation {
  // An item's variations have outbox rows of their own.
  const { variations: _, ...fields } = parseJsonRecord(data) ?? {}
  // Rows of this device have 0 and 1 where the backend's have false and true.
  for (const flag of Object.keys(catalogTables[table_name as CatalogTableName].flags)) {
    if (fields[flag] === 0 || fields[flag] === 1) fields[flag] = fields[flag] === 1
  }
  return { operation, data: fields }
}

/**
 * Every sale makes the backend's variation newer. That overtakes a stock count made here before it, never a price or
 * a name: what is left of the edit without its stock, or null when nothing is.
 */
function withoutStock({ operation, data }: PendingCatalogMutation, backendTime: unknown) {
  const { id, updated_at: _time, sync_status: _status, stock_quantity: _stock, ...rest } = data
  if (Object.keys(rest).length === 0) return null
  return { operation, data: { ...rest, id, updated_at: backendTime } }
}

/** Takes the edits that the backend has overtaken out of the outbox and answers the others. */
export async function settlePendingMutations(
  tx: SqliteConnection,
  fetched: Record<CatalogTableName, readonly CatalogRow[]>,
): Promise<PendingMutations> {
  const queued = await tx.all<SyncQueueItem>(
    `SELECT * FROM sync_queue WHERE status = 'pending' AND table_name IN (SELECT value FROM json_each(?))
     ORDER BY created_at, rowid`,
    [JSON.stringify(Object.keys(catalogTables))],
  )
  if (queued.length === 0) return new Map()

  const wanted = new Set(queued.map((item) => item.record_id))
  const backendTimes = new Map<string, unknown>()
  for (const [table, rows] of Object.entries(fetched)) {
    for (const row of rows) {
      if (wanted.has(row.id)) backendTimes.set(catalogMutationKey(table, row.id), row.updated_at)
    }
  }

  const pending = new Map<string, PendingCatalogMutation>()
  const superseded: string[] = []
  for (const item of queued) {
    const key = catalogMutationKey(item.table_name, item.record_id)
    const backendTime = backendTimes.get(key)
    const mutation = readMutation(item)
    const standing = isPendingCatalogMutationSuperseded(backendTime, mutation)
      ? item.table_name === 'pos_variations' && withoutStock(mutation, backendTime)
      : mutation
    if (standing) pending.set(key, combine(pending.get(key), standing))
    else superseded.push(item.id)
  }
  await tx.run('DELETE FROM sync_queue WHERE id IN (SELECT value FROM json_each(?))', [
    JSON.stringify(superseded),
  ])
  return pending
}

export function editedIds(table: CatalogTableName, pending: PendingMutations): Set<string> {
  const prefix = catalogMutationKey(table, '')
  const keys = [...pending.keys()].filter((key) => key.startsWith(prefix))
  return new Set(keys.map((key) => key.slice(prefix.length)))
}
