import { flushInventoryMovementsBestEffort } from '@/services/domain/payments/stock'
import { stampMovement } from '@/services/domain/payments/stock-clock'
import { enqueue } from '@/services/platform/database/outbox'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { useAuthStore } from '@/store/useAuthStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { StockMove } from '@/types/stock'

export type VariationMove = StockMove & { variationId: string; locationId?: string | null }

/**
 * Books like a sale: it changes this device's stock, notes that in the outbox so that no refresh undoes it, and adds
 * the movement that the backend gets.
 */
async function bookMove(tx: SqliteConnection, move: VariationMove, now: Date) {
  const { id, type, counted, variationId, locationId } = move
  if (await tx.first('SELECT 1 FROM inventory_movements WHERE id = ?', [id])) return
  const readStock = () =>
    tx.first<{ stock_quantity: number | null }>(
      'SELECT id, stock_quantity, updated_at FROM pos_variations WHERE id = ?',
      [variationId],
    )
  const before = (await readStock())?.stock_quantity ?? 0
  const by = counted === undefined ? move.by : counted - before
  await tx.run('UPDATE pos_variations SET stock_quantity = max(0, ?), updated_at = ? WHERE id = ?', [
    before + by,
    now.toISOString(),
    variationId,
  ])
  const data = await readStock()
  if (data)
    await enqueue(
      tx,
      [{ table_name: 'pos_variations', record_id: variationId, operation: 'update', data }],
      now,
    )
  const actorId = useTeamStore.getState().currentTeamMember?.id ?? null
  await insertRows(tx, 'inventory_movements', [
    {
      id,
      variation_id: variationId,
      quantity_delta: by,
      movement_type: type,
      location_id: locationId ?? null,
      user_id: useAuthStore.getState().user?.id ?? null,
      actor_type: actorId ? 'team_member' : 'system',
      actor_team_member_id: actorId,
      created_at: now.toISOString(),
      sync_status: 'pending',
      counted: counted ?? null,
      // A count holds for the moment in which it was typed, and not for that of the save.
      ...(await stampMovement(tx, now, counted === undefined ? 0 : Math.max(0, +now - Date.parse(move.at)))),
    },
  ])
}

/** Books what was received, lost or counted, each once: no sale of another register is undone. */
export async function moveStock(moves: readonly VariationMove[] = []): Promise<void> {
  if (moves.length === 0) return
  await writeTransaction(async (tx) => {
    for (const move of moves) await bookMove(tx, move, new Date())
  })
  // The moves are saved on this device, so nobody waits for the backend.
  void flushInventoryMovementsBestEffort()
}
