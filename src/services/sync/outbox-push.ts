import { isStockLeftBySale, sendMovementsBefore } from '@/services/domain/payments/inventory-sync'
import { isRefusal, messageOf, pushInOrder } from '@/services/platform/push-pending'
import {
  getPendingSyncItems,
  safeExecuteQuery,
  type SyncQueueItem,
} from '@/services/platform/database/engine'
import { getCurrentUserId, getRecordById } from '@/services/platform/database/records'
import type { Row } from '@/services/platform/database/rows'
import { supabase } from '@/services/platform/supabase'
import type { CatalogSyncResult } from '@/types/sync'

// What is sent

/** Columns of this device alone, and those which the backend counts by itself. */
const unsentColumns = ['sync_status', 'variations', 'last_visited', 'total_spent', 'total_visits']

/** Kept as 0 and 1 here. */
const flags = [
  ...['is_active', 'is_default', 'is_system', 'track_stock', 'apply_to_all', 'is_taxable'],
  ...['recipe_auto_deplete', 'apply_after_tax', 'requires_passcode', 'subscribe_to_marketing'],
]

const toBackendValue = (column: string, value: unknown) =>
  flags.includes(column) && (value === 0 || value === 1) ? value === 1 : value

const toBackendRow = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row)
      .filter(([column]) => !unsentColumns.includes(column))
      .map(([column, value]) => [column, toBackendValue(column, value)]),
  )

/** The whole new row. The queued data has the last word: what was changed later is queued behind it. */
async function completeNewRow({ table_name, record_id }: SyncQueueItem, queued: Row): Promise<Row> {
  // The stock here has been lowered by later sales, and their movements will do so again.
  const { stock_quantity: _, ...local } = (await getRecordById(table_name, record_id)) ?? {}
  const row = { ...local, ...queued }
  if (table_name !== 'pos_variations' || row.user_id) return row
  const item = row.item_id ? await getRecordById('pos_items', String(row.item_id)) : null
  const user_id = (await getCurrentUserId()) ?? item?.user_id
  if (!user_id) throw new Error('Variation sync requires user_id for insert')
  return { ...row, user_id }
}

// Sending

/** The backend has one type for each table; what is queued was made for the table it names. */
const tableOf = ({ table_name }: SyncQueueItem) => supabase.from(table_name as 'pos_variations')
type BackendRow = Parameters<ReturnType<typeof tableOf>['insert']>[0] & { id: string }

function check<Answer extends { error: unknown }>(answer: Answer): Answer {
  if (answer.error) throw answer.error
  return answer
}

/**
 * A stock that was counted or entered here before the backend's row changed is out of date there: since then
 * another register has sold, or somebody has counted again. The rest of the edit still holds.
 */
async function dropOldStock(item: SyncQueueItem, change: Row): Promise<Row> {
  const { stock_quantity, updated_at, ...rest } = change
  if (item.table_name !== 'pos_variations' || stock_quantity === undefined) return change
  await sendMovementsBefore(item.record_id, item.created_at)
  const { data } = check(await tableOf(item).select('updated_at').eq('id', item.record_id).maybeSingle())
  const changedAt = Date.parse(data?.updated_at ?? '')
  if (!(changedAt > Date.parse(String(updated_at)))) return change
  // Moved on by a hair. Left alone it would become now, and edits that still wait here would look outdated.
  return { ...rest, updated_at: new Date(changedAt + 1).toISOString() }
}

/** True when the backend held something newer. */
async function sendChange(item: SyncQueueItem): Promise<boolean> {
  const operation = item.operation.toLowerCase()
  if (operation === 'delete') {
    check(await tableOf(item).delete().eq('id', item.record_id))
    return false
  }
  if (operation !== 'insert' && operation !== 'update')
    throw new Error(`Unsupported catalog operation: ${item.operation}`)

  const queued = JSON.parse(item.data || '{}') as Row
  const change = toBackendRow(operation === 'insert' ? await completeNewRow(item, queued) : queued)
  const current = await dropOldStock(item, change)
  const { id: _, ...fields } = current
  if (operation === 'insert') check(await tableOf(item).upsert(current as BackendRow))
  else if (current === change || Object.keys(fields).length > 1)
    check(
      await tableOf(item)
        .update(fields as Partial<BackendRow>)
        .eq('id', item.record_id),
    )
  return current !== change
}

// The outbox

const triesUntilGivenUp = 5

/** Only a refusal counts as a try: a register may be out of reach for any number of runs. */
async function noteFailure(item: SyncQueueItem, error: unknown): Promise<void> {
  console.error('[CatalogSync] Mutation failed:', item.id, error)
  const tries = (item.retry_count ?? 0) + (isRefusal(error) ? 1 : 0)
  await safeExecuteQuery(
    'UPDATE sync_queue SET retry_count = ?, last_error = ?, last_attempt_at = ?, status = ? WHERE id = ?',
    [
      tries,
      messageOf(error).slice(0, 1000),
      new Date().toISOString(),
      tries >= triesUntilGivenUp ? 'failed' : 'pending',
      item.id,
    ],
  )
}

/** Sends the queued changes of these tables, those of one record strictly in their order. Never throws. */
export async function pushOutbox(tables: readonly string[]): Promise<CatalogSyncResult> {
  const items = (await getPendingSyncItems(tables)).filter((item) => !isStockLeftBySale(item))
  let failed = 0
  let superseded = 0
  const completed = await pushInOrder(
    items,
    async (item) => {
      if (await sendChange(item)) superseded++
      await safeExecuteQuery('DELETE FROM sync_queue WHERE id = ?', [item.id])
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

/** Settled rows are kept for a week, for whoever has to find out what happened. */
export async function pruneSettledChanges(now = new Date()): Promise<void> {
  const weekAgo = new Date(now.getTime() - 7 * dayMs)
  await safeExecuteQuery("DELETE FROM sync_queue WHERE status = 'complete' AND created_at < ?", [
    weekAgo.toISOString(),
  ])
}
