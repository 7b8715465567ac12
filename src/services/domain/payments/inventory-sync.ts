import {
  executeSelectParamQuery,
  safeExecuteQuery,
  type SyncQueueItem,
} from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'

import { pushInOrder, serializeSyncError } from './push-pending'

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

/**
 * The stock that a sale left on this device, as an absolute number. It must never be sent: the sale's movement
 * tells the difference, and the number would undo what other registers sold meanwhile.
 */
export function isStockLeftBySale(item: Pick<SyncQueueItem, 'table_name' | 'operation' | 'data'>): boolean {
  if (item.table_name !== 'pos_variations' || item.operation.toLowerCase() !== 'update') return false
  try {
    return (
      Object.keys(JSON.parse(item.data ?? '{}'))
        .sort()
        .join() === 'id,stock_quantity,updated_at'
    )
  } catch {
    return false
  }
}

/**
 * Until the backend knows every movement of a variation, the outbox row keeps its stock here from being replaced by
 * the backend's, which is still too high.
 */
async function completeStockLeftBySales(): Promise<void> {
  const waiting = await executeSelectParamQuery<SyncQueueItem>(
    `SELECT * FROM sync_queue WHERE table_name = 'pos_variations' AND status = 'pending'
       AND record_id NOT IN (SELECT variation_id FROM inventory_movements WHERE sync_status = 'pending')`,
  )
  const ids = waiting.filter(isStockLeftBySale).map(({ id }) => id)
  if (ids.length === 0) return
  await safeExecuteQuery(
    "UPDATE sync_queue SET status = 'complete' WHERE id IN (SELECT value FROM json_each(?))",
    [JSON.stringify(ids)],
  )
}

/** Sends the stock movements that wait on this device, oldest first. */
export async function syncPendingInventoryMovements(
  userId: string,
): Promise<{ synced: number; pending: number }> {
  const movements = await executeSelectParamQuery<LocalMovement>(
    "SELECT * FROM inventory_movements WHERE sync_status = 'pending' ORDER BY created_at",
  )
  const synced = await pushInOrder(movements, pushMovement, markMovementSyncFailure)
  await completeStockLeftBySales()
  console.log(`[syncPendingInventoryMovements] user=${userId} synced=${synced}/${movements.length}`)
  return { synced, pending: movements.length }
}
