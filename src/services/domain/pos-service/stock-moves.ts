import { flushInventoryMovementsBestEffort } from '@/services/domain/payments/stock'
import { enqueue } from '@/services/platform/database/outbox'
import { insertRows } from '@/services/platform/database/rows'
import { nextStockSequence } from '@/services/platform/database/stock-sequence'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { useAuthStore } from '@/store/useAuthStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { StockMove } from '@/types/stock'

export type VariationMove = StockMove & { variationId: string; locationId?: string | null }

/** As a sale does it: this device's stock, the mark that keeps it, and the movement that tells the backend. */
async function bookMove(
  tx: SqliteConnection,
  { id, type, by, variationId, locationId }: VariationMove,
  now: Date,
) {
  if (await tx.first('SELECT 1 FROM inventory_movements WHERE id = ?', [id])) return
  await tx.run(
    'UPDATE pos_variations SET stock_quantity = max(0, ifnull(stock_quantity, 0) + ?), updated_at = ? WHERE id = ?',
    [by, now.toISOString(), variationId],
  )
  const data = await tx.first<object>(
    'SELECT id, stock_quantity, updated_at FROM pos_variations WHERE id = ?',
    [variationId],
  )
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
      sequence: await nextStockSequence(tx),
    },
  ])
}

/** Books what was received or lost as differences, each once, so that no sale of another register is undone. */
export async function moveStock(moves: readonly VariationMove[] = []): Promise<void> {
  if (moves.length === 0) return
  await writeTransaction(async (tx) => {
    for (const move of moves) await bookMove(tx, move, new Date())
  })
  await flushInventoryMovementsBestEffort()
}
