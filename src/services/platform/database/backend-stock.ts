import type { ItemVariation } from '@/types/catalog'

import type { SqliteConnection } from '../device/sqlite-driver'
import { mergePendingCatalogMutation, settlePendingMutations } from './catalog-mutations'
import { catalogTables } from './catalog-tables'
import { bookkeepingFields, isSameField } from './edit-conflicts'
import type { Row } from './rows'
import { writeTransaction } from './transaction'

// The backend's stock of single variations, taken without reading the catalog

export type StockChange = Pick<ItemVariation, 'id' | 'item_id' | 'stock_quantity'> &
  Partial<Pick<ItemVariation, 'updated_at'>>

export type BackendVariation = Row & Required<StockChange>

/** A variation as this device has it. `item_…` are its item's fields. */
type DeviceCopy = Row & {
  id: string
  item_id: string
  item_location: string | null
  item_tracks: number | null
}

const { columns, flags } = catalogTables.pos_variations
const comparedFields = [...columns, ...Object.keys(flags)]

export const differsBeyondStock = (one: Row, other: Row, fields: readonly string[]): boolean =>
  fields.some(
    (field) =>
      field !== 'stock_quantity' && !bookkeepingFields.includes(field) && !isSameField(field, one, other),
  )

async function readCopies(tx: SqliteConnection, ids: string[]): Promise<Map<string, DeviceCopy>> {
  const rows = await tx.all<DeviceCopy>(
    `SELECT v.*, i.location_id AS item_location, i.track_stock AS item_tracks
     FROM json_each(?) AS wanted JOIN pos_variations v ON v.id = wanted.value JOIN pos_items i ON i.id = v.item_id`,
    [JSON.stringify(ids)],
  )
  return new Map(rows.map((row) => [row.id, row]))
}

/** On this device no variation refers to a deleted unit. */
async function withoutLostUnit(tx: SqliteConnection, row: BackendVariation, copy: DeviceCopy) {
  if (!row.unit_id || copy.unit_id) return row
  const unit = await tx.first('SELECT 1 FROM pos_units WHERE id = ? AND is_active = 1', [row.unit_id])
  return unit ? row : { ...row, unit_id: null }
}

/**
 * Writes the backend's stock of changed variations, less what still waits here, just as a catalog refresh would.
 * Returns those of this location. Null when something other than stock has changed: that takes a refresh.
 */
export const commitStockChanges = (
  changed: readonly BackendVariation[],
  locationId: string,
): Promise<BackendVariation[] | null> =>
  writeTransaction(async (tx) => {
    const copies = await readCopies(
      tx,
      changed.map(({ id }) => id),
    )
    const here: BackendVariation[] = []
    for (const row of changed) {
      const copy = copies.get(row.id)
      const soldAt = copy?.item_id === row.item_id ? copy.item_location : row.location_id
      if (soldAt && soldAt !== locationId) continue
      if (!copy) return null
      here.push(await withoutLostUnit(tx, row, copy))
    }
    const pending = await settlePendingMutations(tx, {
      pos_variations: here,
      pos_items: [...copies.values()].map((row) => ({ id: row.item_id, track_stock: row.item_tracks !== 0 })),
    })
    const merged = here.flatMap((row) => mergePendingCatalogMutation('pos_variations', row, pending) ?? [])
    if (merged.some((row) => differsBeyondStock(row, copies.get(row.id)!, comparedFields))) return null
    for (const { id, stock_quantity, updated_at } of merged) {
      await tx.run('UPDATE pos_variations SET stock_quantity = ?, updated_at = ? WHERE id = ?', [
        stock_quantity,
        updated_at,
        id,
      ])
    }
    return merged
  })

/**
 * Writes the stock that the backend returns for a sale or a count. A refresh may have come before this answer. It got
 * the backend's stock without the sold goods, and took them off once more, since their movement still seemed unsent.
 * Null when the stock here is already right.
 */
export async function takeAnsweredStock(
  tx: SqliteConnection,
  id: string,
  stock_quantity: number,
): Promise<StockChange | null> {
  const outdated = await tx.first<{ item_id: string }>(
    `SELECT item_id FROM pos_variations v WHERE id = ? AND stock_quantity IS NOT ?
       AND NOT EXISTS (SELECT 1 FROM inventory_movements WHERE sync_status = 'pending' AND variation_id = v.id)
       AND NOT EXISTS (SELECT 1 FROM sync_queue WHERE record_id = v.id AND status = 'pending' AND sequence > 0)`,
    [id, stock_quantity],
  )
  if (!outdated) return null
  await tx.run('UPDATE pos_variations SET stock_quantity = ? WHERE id = ?', [stock_quantity, id])
  return { id, item_id: outdated.item_id, stock_quantity }
}
