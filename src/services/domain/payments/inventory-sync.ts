import { settings } from '@/constants/settings'
import {
  executeSelectParamQuery,
  getPendingSyncItems,
  safeExecuteQuery,
} from '@/services/platform/database/engine'
import { type StockChange, takeAnsweredStock } from '@/services/platform/database/backend-stock'
import { tellGivenUp } from '@/services/platform/database/given-up-edits'
import { listWaitingChanges } from '@/services/platform/database/outbox'
import { isStockCount, isStockLeftBySale } from '@/services/platform/database/stock-sequence'
import { writeTransaction } from '@/services/platform/database/transaction'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import { codeOf } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

import {
  findSignedInUser,
  isRefusal,
  NotYet,
  sendInOrder,
  serializeSyncError,
} from '@/services/platform/sending'

type LocalMovement = Database['public']['Tables']['inventory_movements']['Row'] & {
  sync_attempts: number | null
  sequence: number
  happened_at: string | null
}

async function markMovementSynced({ id, variation_id }: LocalMovement, stock?: number | null): Promise<void> {
  const corrected = await writeTransaction(async (tx) => {
    const { changes } = await tx.run(
      `UPDATE inventory_movements SET sync_status = 'synced', last_sync_error = NULL
       WHERE id = ? AND sync_status = 'pending'`,
      [id],
    )
    return changes > 0 && stock != null ? takeAnsweredStock(tx, variation_id, stock) : null
  })
  if (corrected) appEvents.emit('LOCAL_STOCK_CHANGED', [corrected])
}

const TRIES_UNTIL_GIVEN_UP = 5

/** Never a sale's movement: its goods have left the shop. */
const isRefusedForGood = ({ reference_type, sync_attempts }: LocalMovement, error: unknown) =>
  !reference_type &&
  isRefusal(error) &&
  // Class 22: a number that the column cannot take.
  (String(codeOf(error)).startsWith('22') || (sync_attempts ?? 0) + 1 >= TRIES_UNTIL_GIVEN_UP)

/**
 * Stops sending a refused movement and takes it out of the stock here. As long as one waits, this device does not take
 * over the backend's stock.
 */
async function giveUpMovement({ id, variation_id, quantity_delta, counted, sequence }: LocalMovement) {
  const variation = await writeTransaction(async (tx) => {
    await tx.run("UPDATE inventory_movements SET sync_status = 'failed' WHERE id = ?", [id])
    // After a later count the stock is right already.
    await tx.run(
      `UPDATE pos_variations SET stock_quantity = max(0, stock_quantity - ?) WHERE id = ? AND NOT EXISTS (
         SELECT 1 FROM inventory_movements WHERE variation_id = pos_variations.id AND sequence > ? AND counted IS NOT NULL)`,
      [quantity_delta, variation_id, sequence],
    )
    return tx.first<StockChange & { name: string; item: string }>(
      `SELECT v.id, item_id, v.name, v.stock_quantity, i.name AS item
       FROM pos_variations v JOIN pos_items i ON i.id = item_id WHERE v.id = ?`,
      [variation_id],
    )
  })
  if (!variation) return
  const { name, item, ...change } = variation
  appEvents.emit('LOCAL_STOCK_CHANGED', [change])
  const data = { stock_quantity: counted ?? quantity_delta }
  tellGivenUp({ operation: 'update', data, base: { name }, item: { name: item } }, 'refused')
}

async function markMovementSyncFailure(movement: LocalMovement, error: unknown): Promise<void> {
  const { id } = movement
  if (isRefusedForGood(movement, error)) await giveUpMovement(movement)
  await safeExecuteQuery(
    `UPDATE inventory_movements
     SET sync_attempts = COALESCE(sync_attempts, 0) + 1, last_sync_error = ?, last_sync_attempt_at = ?
     WHERE id = ?`,
    [serializeSyncError(error), new Date().toISOString(), id],
  )
}

const toSentMovement = (movement: LocalMovement) => ({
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
  // Without it the backend dates the change by its arrival, and takes a price that was edited after the sale for
  // outdated.
  p_occurred_at: movement.created_at,
  p_happened_at: movement.happened_at || null,
  p_counted: movement.counted ?? null,
})

type Answer = { id: string; stock_quantity?: number | null; code?: string; message?: string }

/** So many are booked well within the time limit of a request. */
const MOVEMENTS_PER_REQUEST = 100

/** Returns how many the backend has booked, and the error that stopped the others, unless it was a refusal. */
async function sendMovements(movements: LocalMovement[]) {
  let sent = 0
  let trouble: unknown
  async function noteFailure(movement: LocalMovement, error: unknown) {
    if (!isRefusal(error)) trouble = error
    await markMovementSyncFailure(movement, error)
  }
  async function sendBatch(batch: LocalMovement[]) {
    const { data, error } = await supabase.rpc('record_inventory_movements', {
      p_movements: batch.map(toSentMovement),
    })
    if (error) throw error
    const answers = new Map((data as Answer[]).map((answer) => [answer.id, answer]))
    for (const movement of batch) {
      const answer = answers.get(movement.id)
      if (!answer || answer.code) await noteFailure(movement, answer)
      else {
        await markMovementSynced(movement, answer.stock_quantity)
        sent++
      }
    }
  }
  // Another user's movements wait until that user signs in.
  const userId = await findSignedInUser()
  const own = movements.filter(({ user_id }) => !user_id || user_id === userId)
  const batches = Array.from({ length: Math.ceil(own.length / MOVEMENTS_PER_REQUEST) }, (_, index) =>
    own.slice(index * MOVEMENTS_PER_REQUEST, (index + 1) * MOVEMENTS_PER_REQUEST),
  )
  await sendInOrder(batches, sendBatch, async (batch, error) => {
    for (const movement of batch) await noteFailure(movement, error)
  })
  return { sent, trouble }
}

/**
 * A sale leaves an outbox row that protects the stock here from the backend's, which is still too high. It is done when
 * the backend has booked all movements of the variation.
 */
async function completeStockLeftBySales(): Promise<void> {
  const ids = (await getPendingSyncItems(['pos_variations'])).filter(isStockLeftBySale).map(({ id }) => id)
  if (ids.length === 0) return
  await safeExecuteQuery(
    `UPDATE sync_queue SET status = 'complete' WHERE id IN (SELECT value FROM json_each(?))
       AND record_id NOT IN (SELECT variation_id FROM inventory_movements WHERE sync_status = 'pending')`,
    [JSON.stringify(ids)],
  )
}

const listWaitingCounts = async () => (await listWaitingChanges(['pos_variations'])).filter(isStockCount)

/** By variation, the `sequence` of the first stock count that waits to be sent. Later movements wait for it. */
export async function readWaitingCounts(): Promise<Map<string, number>> {
  // With this setting off, counts are never sent: nothing may wait for them.
  if (!settings.performanceFeatures.catalogQueueSync) return new Map()
  const counts = await listWaitingCounts()
  return new Map(counts.reverse().map(({ record_id, sequence }) => [record_id, sequence]))
}

/** For a variation whose stock has just been set on the backend: earlier counts are out of date. */
export async function dropWaitingCounts(variationId: string): Promise<void> {
  const counts = (await listWaitingCounts()).filter(({ record_id }) => record_id === variationId)
  await safeExecuteQuery(
    `UPDATE sync_queue SET data = json_remove(data, '$.stock_quantity') WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(counts.map(({ id }) => id))],
  )
}

const isAfter = ({ sequence }: LocalMovement, count = Infinity) => sequence > count

const readPendingMovements = (where = '', values: string[] = []) =>
  executeSelectParamQuery<LocalMovement>(
    `SELECT * FROM inventory_movements WHERE sync_status = 'pending' ${where} ORDER BY sequence, rowid`,
    values,
  )

/**
 * Call this before setting the backend's stock to a number that was counted here: what was sold before the count would
 * be taken off it again. `sequence` is the count's; without it, all movements are sent. Throws when one is
 * left.
 */
export async function sendMovementsBefore(variationId: string, sequence?: number): Promise<void> {
  const waiting = await readPendingMovements('AND variation_id = ?', [variationId])
  const earlier = waiting.filter((movement) => !isAfter(movement, sequence))
  if (earlier.length === 0) return
  const count = (await readWaitingCounts()).get(variationId)
  if (earlier.some((movement) => isAfter(movement, count)))
    throw new NotYet('Waits for a count made before it')
  const { sent, trouble } = await sendMovements(earlier)
  if (sent < earlier.length) throw trouble ?? new NotYet('Waits for stock movements made before it')
}

async function sendPendingMovements(userId: string) {
  const movements = await readPendingMovements()
  const counts = await readWaitingCounts()
  const free = movements.filter((movement) => !isAfter(movement, counts.get(movement.variation_id)))
  const { sent: synced } = await sendMovements(free)
  await completeStockLeftBySales()
  console.log(`[syncPendingInventoryMovements] user=${userId} synced=${synced}/${movements.length}`)
  return { synced, pending: movements.length }
}

// Sync runs and sales both send what waits. Side by side they would send it twice.
let earlier: Promise<unknown> = Promise.resolve()

/** On a slow network, the next run does not wait longer than this for the answer to the one before. */
const SLOW_MS = 3000

/**
 * Sends the stock movements that wait on this device, oldest first. Those still without an answer are sent again, and
 * the backend books them once.
 */
export function syncPendingInventoryMovements(userId: string): Promise<{ synced: number; pending: number }> {
  const run = earlier.then(() => sendPendingMovements(userId))
  earlier = withTimeLimit(run, SLOW_MS, () => null).catch(() => null)
  return run
}
