import { parseJsonRecord } from '@/utils/json'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

import type { SqliteConnection } from '../device/sqlite-driver'
import { type CatalogTableName, catalogTables } from './catalog-tables'
import { isJudgedByField, isLater, judgeEdit } from './edit-conflicts'
import type { SyncQueueItem } from './engine'
import { tellGivenUp } from './given-up-edits'
import { listWaitingChanges } from './outbox'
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

/** Whether the backend's row was changed after the edit. False when either time is missing. */
export const isPendingCatalogMutationSuperseded = (
  updatedAt: unknown,
  mutation: PendingCatalogMutation,
): boolean => !isDelete(mutation) && isLater(updatedAt, mutation.data.updated_at)

/** The fetched row with the waiting edit applied. Null when it was deleted here. */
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

/** A sale after a price change queues a new stock. The new price must not get lost with it. */
function combine(earlier: PendingCatalogMutation | undefined, later: PendingCatalogMutation) {
  if (!earlier || isDelete(earlier) || isDelete(later)) return later
  return { ...later, data: { ...earlier.data, ...later.data } }
}

function readMutation({ table_name, operation, data }: SyncQueueItem): PendingCatalogMutation {
  // An item's variations are separate rows in the outbox.
  const { variations: _, ...fields } = parseJsonRecord(data) ?? {}
  // The device has 0 and 1 where the backend has false and true.
  for (const flag of Object.keys(catalogTables[table_name as CatalogTableName].flags)) {
    if (fields[flag] === 0 || fields[flag] === 1) fields[flag] = fields[flag] === 1
  }
  return { operation, data: fields }
}

interface WaitingMovement {
  variation_id: string
  quantity_delta: number
  counted: number | null
  sequence: number
}

/** What of a waiting edit still applies to the backend's row. Null when later changes there replaced it all. */
function standingPart(item: SyncQueueItem, row: Row | undefined): PendingCatalogMutation | null {
  const mutation = readMutation(item)
  if (!row || isDelete(mutation)) return mutation
  if (!isJudgedByField(item)) {
    return isPendingCatalogMutationSuperseded(row.updated_at, mutation) ? null : mutation
  }
  const { data } = mutation
  const { standing, overtaken } = judgeEdit(item.table_name, { data, base: parseJsonRecord(item.base) }, row)
  if (Object.keys(overtaken).length > 0 && Object.keys(standing).length === 0) return null
  const updated_at = isLater(data.updated_at, row.updated_at) ? data.updated_at : row.updated_at
  return { ...mutation, data: { ...standing, updated_at } }
}

/**
 * Applies the edits and stock movements that wait on this device to the fetched rows, in their order, as the backend
 * will. Edits that the backend has replaced leave the outbox. Returns what the others come to.
 */
export async function settlePendingMutations(
  tx: SqliteConnection,
  fetched: Partial<Record<CatalogTableName, readonly CatalogRow[]>>,
): Promise<PendingMutations> {
  const edits = await listWaitingChanges(Object.keys(fetched), tx)
  const movements = await tx.all<WaitingMovement>(
    "SELECT variation_id, quantity_delta, counted, sequence FROM inventory_movements WHERE sync_status = 'pending'",
  )
  const pending = new Map<string, PendingCatalogMutation>()
  if (edits.length + movements.length === 0) return pending

  const backendRows = new Map<string, CatalogRow>()
  for (const rows of Object.values(fetched)) for (const row of rows) backendRows.set(row.id, row)
  const rowSoFar = (table: string, id: string): Row | undefined =>
    backendRows.has(id)
      ? { ...backendRows.get(id), ...pending.get(catalogMutationKey(table, id))?.data }
      : undefined
  const play = (table: string, id: string, mutation: PendingCatalogMutation) => {
    const key = catalogMutationKey(table, id)
    pending.set(key, combine(pending.get(key), mutation))
  }

  const superseded: string[] = []
  for (const step of [...movements, ...edits].sort((one, other) => one.sequence - other.sequence)) {
    if ('variation_id' in step) {
      const row = rowSoFar('pos_variations', step.variation_id)
      const item = row && rowSoFar('pos_items', String(row.item_id))
      if (!row || row.track_stock === false || item?.track_stock === false) continue
      const stock_quantity = normalizeStockQuantity(
        step.counted ?? Number(row.stock_quantity) + step.quantity_delta,
      )
      const earlier = pending.get(catalogMutationKey('pos_variations', step.variation_id))
      if (earlier && isDelete(earlier)) continue
      play('pos_variations', step.variation_id, { operation: 'update', data: { stock_quantity } })
    } else {
      const { table_name, record_id } = step
      const row = rowSoFar(table_name, record_id)
      // The time must be the backend's own. That of an earlier edit made here would count as a later change.
      const standing = standingPart(
        step,
        row && { ...row, updated_at: backendRows.get(record_id)!.updated_at },
      )
      if (standing) play(table_name, record_id, standing)
      else {
        superseded.push(step.id)
        const item = row?.item_id ? rowSoFar('pos_items', String(row.item_id)) : null
        const edit = { ...readMutation(step), base: parseJsonRecord(step.base), item }
        tellGivenUp(edit, 'overtaken')
      }
    }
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
