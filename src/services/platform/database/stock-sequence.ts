import { parseJsonRecord } from '@/utils/json'

import type { SqliteConnection } from '../device/sqlite-driver'
import type { SyncQueueItem } from './engine'

// A count sent too late would undo the sales after it; sent too early, the sales before it would be taken off again.
// So the edits of variations and the stock movements are numbered as they are made: a clock can be set back.

export async function nextStockSequence(tx: SqliteConnection): Promise<number> {
  const found = await tx.first<{ last: number }>(
    `SELECT max(ifnull((SELECT max(sequence) FROM sync_queue), 0),
       ifnull((SELECT max(sequence) FROM inventory_movements), 0)) AS last`,
  )
  return found!.last + 1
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

export const isVariationEdit = (change: OutboxChange): boolean =>
  change.table_name === 'pos_variations' && !isStockLeftBySale(change)

/** The stock as somebody counted or entered it. */
export const isStockCount = (change: OutboxChange): boolean =>
  isVariationEdit(change) && parseJsonRecord(change.data)?.stock_quantity !== undefined
