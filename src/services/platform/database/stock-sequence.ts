import { parseJsonRecord } from '@/utils/json'

import type { SqliteConnection } from '../device/sqlite-driver'
import type { SyncQueueItem } from './engine'

// A count of the stock must be sent between the sales before it and those after it. Otherwise a sale would be undone
// or taken off twice. So counts and stock movements share one numbering, as a clock can be set back.

export async function nextStockSequence(tx: SqliteConnection): Promise<number> {
  const found = await tx.first<{ last: number }>(
    `SELECT max(ifnull((SELECT max(sequence) FROM sync_queue), 0),
       ifnull((SELECT max(sequence) FROM inventory_movements), 0)) AS last`,
  )
  return found!.last + 1
}

type OutboxChange = Pick<SyncQueueItem, 'table_name' | 'operation' | 'data'>

/**
 * Whether the change is the stock that a sale left on this device. It is never sent, as it would undo the sales of
 * other registers. The sale's stock movement is sent instead.
 */
export function isStockLeftBySale({ table_name, operation, data }: OutboxChange): boolean {
  if (table_name !== 'pos_variations' || operation.toLowerCase() !== 'update') return false
  const fields = Object.keys(parseJsonRecord(data) ?? {})
  return fields.sort().join() === 'id,stock_quantity,updated_at'
}

export const isVariationEdit = (change: OutboxChange): boolean =>
  change.table_name === 'pos_variations' && !isStockLeftBySale(change)

/** Whether somebody has counted or entered the stock. */
export const isStockCount = (change: OutboxChange): boolean =>
  isVariationEdit(change) && parseJsonRecord(change.data)?.stock_quantity !== undefined
