import { deleteTickets, inList, readCache } from '@/services/domain/ticket-service/local-tables'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

/**
 * Sets this device's copies of tickets aside: they are neither sent nor shown any more. The cached tickets go too, since
 * they have turned out to be old.
 */
export const shelveCopies = async (tx: SqliteConnection, ids: readonly string[]) => {
  await tx.run(`UPDATE saved_order_items SET sync_status = 'conflict' WHERE saved_order_id ${inList}`, [ids])
  await tx.run(`UPDATE saved_orders SET sync_status = 'conflict' WHERE id ${inList}`, [ids])
  await deleteTickets(tx, readCache, ids)
}
