import { deleteTickets, inList, readCache } from '@/services/domain/ticket-service/local-tables'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

/**
 * The backend's ticket stands. The copy is kept, but no longer sent or shown in its place; nor is the cached ticket,
 * which has turned out to be old.
 */
export const shelveCopies = async (tx: SqliteConnection, ids: readonly string[]) => {
  await tx.run(`UPDATE saved_order_items SET sync_status = 'conflict' WHERE saved_order_id ${inList}`, [ids])
  await tx.run(`UPDATE saved_orders SET sync_status = 'conflict' WHERE id ${inList}`, [ids])
  await deleteTickets(tx, readCache, ids)
}
