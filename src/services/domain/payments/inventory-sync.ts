import { settings } from '@/constants/settings'
import {
  executeSelectParamQuery,
  getPendingSyncItems,
  safeExecuteQuery,
  type SyncQueueItem,
} from '@/services/platform/database/engine'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import { parseJsonRecord } from '@/utils/json'

import { NotYet, pushInOrder, serializeSyncError } from '@/services/platform/push-pending'

type LocalMovement = Database['public']['Tables']['inventory_movements']['Row']

async function pushMovement(movement: LocalMovement): Promise<void> {
  const { error } = await supabase.rpc('record_inventory_movement', {
    p_variation_id: movement.variation_id,
    p_movement_type: movement.movement_type,
    p_quantity_delta: Number(movement.quantity_delta),
    p_location_id: movement.location_id || null,
    p_reference_type: movement.reference_type || null,
    p_reference_id: movement.reference_id || null,
    p_actor_type: movement.actor_type || 'system',
    p_actor_team_member_id: movement.actor_team_member_id || null,
    p_client_movement_id: movement.id,
    p_allow_negative: Number(movement.allow_negative) === 1,
    // Without it a price edit made after the sale and pushed after it would look older than the sale.
    p_occurred_at: movement.created_at,
  })
  if (error) throw error
  await safeExecuteQuery(
    "UPDATE inventory_movements SET sync_status = 'synced', last_sync_error = NULL WHERE id = ?",
    [movement.id],
  )
}

async function markMovementSyncFailure({ id }: LocalMovement, error: unknown): Promise<void> {
  await safeExecuteQuery(
    `UPDATE inventory_movements
     SET sync_attempts = COALESCE(sync_attempts, 0) + 1, last_sync_error = ?, last_sync_attempt_at = ?
     WHERE id = ?`,
    [serializeSyncError(error), new Date().toISOString(), id],
  )
}

type OutboxChange = Pick<SyncQueueItem, 'table_name' | 'operation' | 'data'>

/**
 * The stock that a sale left on this device, as an absolute number. It must never be sent: the sale's movement
 * tells the difference, and the number would undo what other registers sold meanwhile.
 */
export function isStockLeftBySale({ table_name, operation, data }: OutboxChange): boolean {
  if (table_name !== 'pos_variations' || operation.toLowerCase() !== 'update') return false
  const fields = Object.keys(parseJsonRecord(data) ?? {})
  return fields.sort().join() === 'id,stock_quantity,updated_at'
}

/** The stock as somebody counted or entered it. */
const isStockEdit = (item: OutboxChange): boolean =>
  item.table_name === 'pos_variations' &&
  !isStockLeftBySale(item) &&
  parseJsonRecord(item.data)?.stock_quantity !== undefined

const readVariationChanges = () => getPendingSyncItems(['pos_variations'])

/**
 * Until the backend knows every movement of a variation, the outbox row keeps its stock here from being replaced by
 * the backend's, which is still too high.
 */
async function completeStockLeftBySales(): Promise<void> {
  const ids = (await readVariationChanges()).filter(isStockLeftBySale).map(({ id }) => id)
  if (ids.length === 0) return
  await safeExecuteQuery(
    `UPDATE sync_queue SET status = 'complete' WHERE id IN (SELECT value FROM json_each(?))
       AND record_id NOT IN (SELECT variation_id FROM inventory_movements WHERE sync_status = 'pending')`,
    [JSON.stringify(ids)],
  )
}

// The backend must see a variation's movements and the edits of its stock in the order in which they were made. An
// edit sent too late would undo the sales after it; sent too early, the sales before it would be taken off again.

/** When the stock of each variation was first edited here, where the backend does not know of it yet. */
export async function readEditTimes(): Promise<Map<string, string>> {
  // These edits are never sent then: nothing may wait for them.
  if (!settings.performanceFeatures.catalogQueueSync) return new Map()
  const edits = (await readVariationChanges()).filter(isStockEdit)
  return new Map(edits.reverse().map(({ record_id, created_at }) => [record_id, created_at]))
}

const readPendingMovements = (where = '', values: string[] = []) =>
  executeSelectParamQuery<LocalMovement>(
    `SELECT * FROM inventory_movements WHERE sync_status = 'pending' ${where} ORDER BY created_at, rowid`,
    values,
  )

/**
 * Call it before the backend's stock of the variation is set to a number that was found here, now or at the given time:
 * what was sold before would be taken off it again. Throws when a movement is left.
 */
export async function sendMovementsBefore(variationId: string, time?: string): Promise<void> {
  // Without a time, all of them: the clock may have been set back since.
  const earlier = await (time
    ? readPendingMovements('AND variation_id = ? AND created_at <= ?', [variationId, time])
    : readPendingMovements('AND variation_id = ?', [variationId]))
  const sent = await pushInOrder(earlier, pushMovement, markMovementSyncFailure)
  if (sent < earlier.length) throw new NotYet('Waits for stock movements made before it')
}

async function pushPendingMovements(userId: string) {
  const movements = await readPendingMovements()
  const editTimes = await readEditTimes()
  const free = movements.filter(({ variation_id, created_at }) => {
    const editedAt = editTimes.get(variation_id)
    return !editedAt || created_at <= editedAt
  })
  const synced = await pushInOrder(free, pushMovement, markMovementSyncFailure)
  await completeStockLeftBySales()
  console.log(`[syncPendingInventoryMovements] user=${userId} synced=${synced}/${movements.length}`)
  return { synced, pending: movements.length }
}

// Both a sync run and every sale send what waits: side by side they would send it twice.
const inTurn = createTaskQueue()

/** Sends the stock movements that wait on this device, oldest first. */
export const syncPendingInventoryMovements = (userId: string): Promise<{ synced: number; pending: number }> =>
  inTurn(() => pushPendingMovements(userId))
