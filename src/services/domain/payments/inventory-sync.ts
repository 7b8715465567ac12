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
  pushInOrder,
  serializeSyncError,
} from '@/services/platform/push-pending'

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

/** What was sold has left the shop, whatever the backend says of it. */
const isRefusedForGood = ({ reference_type, sync_attempts }: LocalMovement, error: unknown) =>
  !reference_type &&
  isRefusal(error) &&
  // A number that does not fit never will.
  (String(codeOf(error)).startsWith('22') || (sync_attempts ?? 0) + 1 >= TRIES_UNTIL_GIVEN_UP)

/** Waiting for ever, it would keep the backend's stock away from this device. */
async function giveUpMovement({ id, variation_id, quantity_delta, counted, sequence }: LocalMovement) {
  const left = await writeTransaction(async (tx) => {
    await tx.run("UPDATE inventory_movements SET sync_status = 'failed' WHERE id = ?", [id])
    // A later count has found what is there.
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
  if (!left) return
  const { name, item, ...change } = left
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
  // Without it a price edit made after the sale and pushed after it would look older than the sale.
  p_occurred_at: movement.created_at,
  p_happened_at: movement.happened_at || null,
  p_counted: movement.counted ?? null,
})

type Answer = { id: string; stock_quantity?: number | null; code?: string; message?: string }

/** So many are booked well within a request's time limit. */
const TOGETHER = 100

/** Answers how many the backend has booked, and what kept it from the others, unless that was a refusal. */
async function pushMovements(movements: LocalMovement[]) {
  let sent = 0
  let trouble: unknown
  async function noteFailure(movement: LocalMovement, error: unknown) {
    if (!isRefusal(error)) trouble = error
    await markMovementSyncFailure(movement, error)
  }
  async function push(together: LocalMovement[]) {
    const { data, error } = await supabase.rpc('record_inventory_movements', {
      p_movements: together.map(toSentMovement),
    })
    if (error) throw error
    const answers = new Map((data as Answer[]).map((answer) => [answer.id, answer]))
    for (const movement of together) {
      const answer = answers.get(movement.id)
      if (!answer || answer.code) await noteFailure(movement, answer)
      else {
        await markMovementSynced(movement, answer.stock_quantity)
        sent++
      }
    }
  }
  // The others wait for their owner to sign in.
  const userId = await findSignedInUser()
  const own = movements.filter(({ user_id }) => !user_id || user_id === userId)
  const batches = Array.from({ length: Math.ceil(own.length / TOGETHER) }, (_, index) =>
    own.slice(index * TOGETHER, (index + 1) * TOGETHER),
  )
  await pushInOrder(batches, push, async (together, error) => {
    for (const movement of together) await noteFailure(movement, error)
  })
  return { sent, trouble }
}

/**
 * Until the backend knows every movement of a variation, the outbox row keeps its stock here from being replaced by
 * the backend's, which is still too high.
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

/** By variation, the place of its first count that the backend does not know yet. Later movements wait for it. */
export async function readWaitingCounts(): Promise<Map<string, number>> {
  // Counts are never sent then: nothing may wait for them.
  if (!settings.performanceFeatures.catalogQueueSync) return new Map()
  const counts = await listWaitingCounts()
  return new Map(counts.reverse().map(({ record_id, sequence }) => [record_id, sequence]))
}

/** For a variation whose stock has just been set on the backend: what was counted before is out of date. */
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
 * Call it before the backend's stock of the variation is set to a number that was found here, now or at the given place
 * in the sequence: what was sold before would be taken off it again. Throws when a movement is left.
 */
export async function sendMovementsBefore(variationId: string, sequence?: number): Promise<void> {
  const waiting = await readPendingMovements('AND variation_id = ?', [variationId])
  const earlier = waiting.filter((movement) => !isAfter(movement, sequence))
  if (earlier.length === 0) return
  const count = (await readWaitingCounts()).get(variationId)
  if (earlier.some((movement) => isAfter(movement, count)))
    throw new NotYet('Waits for a count made before it')
  const { sent, trouble } = await pushMovements(earlier)
  if (sent < earlier.length) throw trouble ?? new NotYet('Waits for stock movements made before it')
}

async function pushPendingMovements(userId: string) {
  const movements = await readPendingMovements()
  const counts = await readWaitingCounts()
  const free = movements.filter((movement) => !isAfter(movement, counts.get(movement.variation_id)))
  const { sent: synced } = await pushMovements(free)
  await completeStockLeftBySales()
  console.log(`[syncPendingInventoryMovements] user=${userId} synced=${synced}/${movements.length}`)
  return { synced, pending: movements.length }
}

// Both a sync run and every sale send what waits: side by side they would send it twice.
let earlier: Promise<unknown> = Promise.resolve()

/** After this a line is slow, and the answer may take longer than the next guest's sale. */
const SLOW_MS = 3000

/**
 * Sends the stock movements that wait on this device, oldest first. What is still unanswered goes along once more: it is
 * booked once, and before what came after it.
 */
export function syncPendingInventoryMovements(userId: string): Promise<{ synced: number; pending: number }> {
  const run = earlier.then(() => pushPendingMovements(userId))
  earlier = withTimeLimit(run, SLOW_MS, () => null).catch(() => null)
  return run
}
