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

/** The sold variations as this device has them; `item_…` are their item's. */
type Held = Row & { id: string; item_id: string; item_location: string | null; item_tracks: number | null }

const { columns, flags } = catalogTables.pos_variations
const keptFields = [...columns, ...Object.keys(flags)]

export const differsBeyondStock = (one: Row, other: Row, fields: readonly string[]): boolean =>
  fields.some(
    (field) =>
      field !== 'stock_quantity' && !bookkeepingFields.includes(field) && !isSameField(field, one, other),
  )

async function readHeld(tx: SqliteConnection, ids: string[]): Promise<Map<string, Held>> {
  const rows = await tx.all<Held>(
    `SELECT v.*, i.location_id AS item_location, i.track_stock AS item_tracks
     FROM json_each(?) AS wanted JOIN pos_variations v ON v.id = wanted.value JOIN pos_items i ON i.id = v.item_id`,
    [JSON.stringify(ids)],
  )
  return new Map(rows.map((row) => [row.id, row]))
}

/** The catalog is kept without references to units that are gone. */
async function withoutLostUnit(tx: SqliteConnection, row: BackendVariation, held: Held) {
  if (!row.unit_id || held.unit_id) return row
  const unit = await tx.first('SELECT 1 FROM pos_units WHERE id = ? AND is_active = 1', [row.unit_id])
  return unit ? row : { ...row, unit_id: null }
}

/**
 * Writes the stock of changed variations as a refresh would: the backend's, less what waits here. Answers those of the
 * location as they are now. Null when more than a stock has changed: only a refresh can tell what follows from that.
 */
export const commitStockChanges = (
  changed: readonly BackendVariation[],
  locationId: string,
): Promise<BackendVariation[] | null> =>
  writeTransaction(async (tx) => {
    const held = await readHeld(
      tx,
      changed.map(({ id }) => id),
    )
    const here: BackendVariation[] = []
    for (const row of changed) {
      const copy = held.get(row.id)
      const soldAt = copy?.item_id === row.item_id ? copy.item_location : row.location_id
      if (soldAt && soldAt !== locationId) continue
      if (!copy) return null
      here.push(await withoutLostUnit(tx, row, copy))
    }
    const pending = await settlePendingMutations(tx, {
      pos_variations: here,
      pos_items: [...held.values()].map((row) => ({ id: row.item_id, track_stock: row.item_tracks !== 0 })),
    })
    const merged = here.flatMap((row) => mergePendingCatalogMutation('pos_variations', row, pending) ?? [])
    if (merged.some((row) => differsBeyondStock(row, held.get(row.id)!, keptFields))) return null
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
 * For the stock that the backend answers to a movement. While that answer was on its way, or lost, the movement seemed
 * to wait, and a stock read meanwhile was lowered by it twice. Null when nothing was to be put right.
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
