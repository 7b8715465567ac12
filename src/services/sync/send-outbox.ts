import { sendMovementsBefore } from '@/services/domain/payments/inventory-sync'
import { isRefusal, NotYet, sendInOrder } from '@/services/platform/sending'
import { executeSelectQuery, safeExecuteQuery, type SyncQueueItem } from '@/services/platform/database/engine'
import { getCurrentUserId, getRecordById } from '@/services/platform/database/records'
import {
  isDeletedThere,
  isJudgedByField,
  isLater,
  judgeEdit,
} from '@/services/platform/database/edit-conflicts'
import { catalogTables } from '@/services/platform/database/catalog-tables'
import { tellGivenUp } from '@/services/platform/database/given-up-edits'
import { listWaitingChanges } from '@/services/platform/database/outbox'
import { isStockCount } from '@/services/platform/database/stock-sequence'
import type { Row } from '@/services/platform/database/rows'
import { supabase } from '@/services/platform/supabase'
import type { CatalogSyncResult } from '@/types/sync'
import { GoneError, isGone, lostReferenceOf, messageOf } from '@/utils/errors'
import { parseJsonRecord } from '@/utils/json'

// What is sent

/** Columns of this device alone, and those which the backend counts by itself. */
const unsentColumns = ['sync_status', 'variations', 'last_visited', 'total_spent', 'total_visits']

/** True and false on the backend, 0 and 1 in SQLite. */
const flags = [
  ...Object.values(catalogTables).flatMap((table) => Object.keys(table.flags)),
  'subscribe_to_marketing',
]

const toBackendValue = (column: string, value: unknown) =>
  flags.includes(column) && (value === 0 || value === 1) ? value === 1 : value

const toBackendRow = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row)
      .filter(([column]) => !unsentColumns.includes(column))
      .map(([column, value]) => [column, toBackendValue(column, value)]),
  )

/**
 * The row as it was made, without later edits: these wait in the queue. Columns that it lacks come from the device, or
 * from the backend's defaults: a null would be refused where a column must have a value.
 */
async function completeNewRow({ table_name, record_id }: SyncQueueItem, queued: Row): Promise<Row> {
  // Not the stock: later sales have lowered it here, and their movements lower it on the backend.
  const { stock_quantity: _, ...local } = (await getRecordById(table_name, record_id)) ?? {}
  const set = Object.entries(local).filter(([, value]) => value !== null)
  const row: Row = { ...Object.fromEntries(set), ...queued }
  if (table_name !== 'pos_variations' || row.user_id) return row
  const item = row.item_id ? await getRecordById('pos_items', String(row.item_id)) : null
  const user_id = (await getCurrentUserId()) ?? item?.user_id
  if (!user_id) throw new Error('Variation sync requires user_id for insert')
  return { ...row, user_id }
}

// Sending

/** The queue names the table, so TypeScript cannot tell which it is: any table's type stands for all. */
const tableOf = ({ table_name }: SyncQueueItem) => supabase.from(table_name as 'pos_variations')
type BackendRow = Parameters<ReturnType<typeof tableOf>['insert']>[0] & { id: string }

function check<Answer extends { error: unknown }>(answer: Answer): Answer {
  if (answer.error) throw answer.error
  return answer
}

/** Leaves out the fields that another register has changed later. `current` is null when none is left. */
async function dropOvertaken(item: SyncQueueItem, change: Row) {
  if (!isJudgedByField(item)) return { current: change, overtaken: {} }
  const { data: stored } = check(await tableOf(item).select('*').eq('id', item.record_id).maybeSingle())
  const edit = { data: change, base: parseJsonRecord(item.base) }
  const isUpdate = item.operation.toLowerCase() === 'update'
  if (isUpdate && isDeletedThere(edit, stored)) throw new GoneError('It was deleted on the backend')
  if (!stored) return { current: change, overtaken: {} }
  const { standing, overtaken } = judgeEdit(item.table_name, edit, stored)
  // Later than the stored time, if only by 1 ms. Else the backend sets it to now, and edits that wait here look old.
  const updated_at = isLater(change.updated_at, stored.updated_at)
    ? change.updated_at
    : change.updated_at && new Date(Date.parse(stored.updated_at) + 1).toISOString()
  const current = Object.keys(standing).length > 0 ? { ...standing, id: item.record_id, updated_at } : null
  return { current, overtaken }
}

/** The fields of a change that were not stored. */
interface Unsent {
  /** Changed later on another register. */
  overtaken: Row
  /** Pointing to a deleted record. */
  gone: Row
}

/** Leaves out and returns fields that point to a deleted record: a new price is stored, its deleted category is not. */
async function sendFields(item: SyncQueueItem, fields: Row): Promise<Row> {
  const update = tableOf(item).update(fields as Partial<BackendRow>)
  const { error } = await update.eq('id', item.record_id)
  const field = lostReferenceOf(error)
  if (!error) return {}
  if (!field || !(field in fields)) throw error
  const isOnItsWay = await executeSelectQuery(
    "SELECT 1 FROM sync_queue WHERE record_id = ? AND status = 'pending'",
    [fields[field]],
  )
  if (isOnItsWay.length > 0) throw new NotYet('Waits for what it names')
  const { [field]: lost, ...others } = fields
  return { [field]: lost, ...(await sendFields(item, others)) }
}

async function sendChange(item: SyncQueueItem): Promise<Unsent> {
  const operation = item.operation.toLowerCase()
  if (operation === 'delete') {
    check(await tableOf(item).delete().eq('id', item.record_id))
    return { overtaken: {}, gone: {} }
  }
  if (operation !== 'insert' && operation !== 'update')
    throw new Error(`Unsupported catalog operation: ${item.operation}`)

  const queued = JSON.parse(item.data || '{}') as Row
  const change = toBackendRow(operation === 'insert' ? await completeNewRow(item, queued) : queued)
  if (isStockCount(item)) await sendMovementsBefore(item.record_id, item.sequence)
  const { current, overtaken } = await dropOvertaken(item, change)
  if (!current) return { overtaken, gone: {} }
  const { id: _, ...fields } = current
  // The backend may have a new row already, if its answer was lost: it is sent as an edit then.
  if (operation === 'update' || current !== change) return { overtaken, gone: await sendFields(item, fields) }
  check(await tableOf(item).upsert(current as BackendRow))
  return { overtaken, gone: {} }
}

// The outbox

/** Their services send these in their own way: a sale as a whole, the changes of a profile as one. */
const sentByTheirServices = ['payments', 'payment_items', 'profiles']

/** Whatever else waits beside the catalog is sent too, so that nobody has to name a new table. */
export async function listRecordTables(): Promise<string[]> {
  const waiting = await executeSelectQuery<{ table_name: string }>(
    "SELECT DISTINCT table_name FROM sync_queue WHERE status = 'pending'",
  )
  const others = [...Object.keys(catalogTables), ...sentByTheirServices]
  return waiting.map(({ table_name }) => table_name).filter((name) => !others.includes(name))
}

async function giveUp(change: SyncQueueItem, data: Row, reason: Parameters<typeof tellGivenUp>[1]) {
  const { table_name, operation } = change
  const base = parseJsonRecord(change.base)
  const itemId = table_name === 'pos_variations' && (data.item_id ?? base?.item_id)
  const item = itemId ? await getRecordById('pos_items', String(itemId)) : null
  tellGivenUp({ operation, data, base, item }, reason)
}

const MAX_TRIES = 5

/** Only a refusal counts as a try: a register may be offline for any number of runs. */
async function noteFailure(item: SyncQueueItem, error: unknown): Promise<void> {
  console.error('[CatalogSync] Mutation failed:', item.id, error)
  const tries = (item.retry_count ?? 0) + (isRefusal(error) ? 1 : 0)
  const isOver = isGone(error) || tries >= MAX_TRIES
  await safeExecuteQuery(
    'UPDATE sync_queue SET retry_count = ?, last_error = ?, last_attempt_at = ?, status = ? WHERE id = ?',
    [
      tries,
      messageOf(error).slice(0, 1000),
      new Date().toISOString(),
      isOver ? 'failed' : 'pending',
      item.id,
    ],
  )
  if (isOver) await giveUp(item, parseJsonRecord(item.data) ?? {}, isGone(error) ? 'gone' : 'refused')
}

/** Sends the queued changes of these tables, those of one record strictly in their order. Never throws. */
export async function sendOutbox(tables: readonly string[]): Promise<CatalogSyncResult> {
  const items = await listWaitingChanges(tables)
  let failed = 0
  let superseded = 0
  const completed = await sendInOrder(
    items,
    async (item) => {
      const { overtaken, gone } = await sendChange(item)
      await safeExecuteQuery('DELETE FROM sync_queue WHERE id = ?', [item.id])
      if (Object.keys(gone).length > 0) await giveUp(item, gone, 'lost')
      if (Object.keys(overtaken).length === 0) return
      superseded++
      await giveUp(item, overtaken, 'overtaken')
    },
    async (item, error) => {
      failed++
      await noteFailure(item, error)
    },
    (item) => `${item.table_name} ${item.record_id}`,
  )
  return { pending: items.length - completed, completed, failed, superseded }
}

const dayMs = 24 * 60 * 60 * 1000

/** Completed changes stay for a week, for whoever has to find out what happened. */
export async function pruneSettledChanges(now = new Date()): Promise<void> {
  const weekAgo = new Date(now.getTime() - 7 * dayMs)
  await safeExecuteQuery("DELETE FROM sync_queue WHERE status = 'complete' AND created_at < ?", [
    weekAgo.toISOString(),
  ])
}
