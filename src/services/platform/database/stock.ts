import { normalizeStockQuantity } from '@/utils/stock-quantity'

import type { SqliteConnection } from '../device/sqlite-driver'
import { ensureDatabaseReady, getDatabase } from './engine'
import { enqueue } from './outbox'
import { writeTransaction } from './transaction'

export interface LocalVariationStock {
  variationId: string
  trackStock: boolean
  available: number
}

export interface LocalStockCheck extends LocalVariationStock {
  requested: number
  /** After a sale, whether the stock was lowered. */
  ok: boolean
  reason?: 'not_found' | 'invalid_quantity' | 'insufficient_stock'
}

export interface StockDemand {
  variationId: string
  quantity: number
}

export interface StockDecrementOptions {
  /** Sell more than there is. The stock then ends at 0. */
  allowOutOfStockSale?: boolean
}

async function readStocks(
  database: SqliteConnection,
  variationIds: readonly string[],
): Promise<Map<string, LocalVariationStock>> {
  const rows = await database.all<{ id: string; stock: unknown; own: number | null; item: number | null }>(
    `SELECT v.id, v.stock_quantity AS stock, v.track_stock AS own, i.track_stock AS item
     FROM json_each(?) AS wanted JOIN pos_variations v ON v.id = wanted.value
     LEFT JOIN pos_items i ON i.id = v.item_id`,
    [JSON.stringify(variationIds)],
  )
  return new Map(
    rows.map(({ id, stock, own, item }) => [
      id,
      { variationId: id, trackStock: own !== 0 && item !== 0, available: normalizeStockQuantity(stock) },
    ]),
  )
}

function checkStock(
  { variationId, quantity }: StockDemand,
  stock?: LocalVariationStock | null,
): LocalStockCheck {
  const requested = normalizeStockQuantity(quantity)
  const refused = { variationId, trackStock: true, available: 0, requested, ok: false }
  if (!variationId) return { ...refused, reason: 'not_found' }
  if (requested === 0) return { ...refused, reason: 'invalid_quantity' }
  if (!stock) return { ...refused, reason: 'not_found' }
  if (!stock.trackStock || requested <= stock.available) return { ...stock, requested, ok: true }
  return { ...stock, requested, ok: false, reason: 'insufficient_stock' }
}

export async function getLocalVariationStock(variationId: string): Promise<LocalVariationStock | null> {
  if (!variationId) return null
  try {
    await ensureDatabaseReady()
    const database = getDatabase()
    return (database && (await readStocks(database, [variationId])).get(variationId)) ?? null
  } catch (error) {
    console.error('Error reading local variation stock:', error)
    return null
  }
}

export async function validateLocalVariationStock(
  variationId: string,
  quantity: number,
): Promise<LocalStockCheck> {
  return checkStock({ variationId, quantity }, await getLocalVariationStock(variationId))
}

/**
 * Lowers the stock of everything that a sale needs, in the sale's own transaction. A refused variation keeps its
 * stock. To refuse the whole sale, throw.
 */
export async function decrementStock(
  tx: SqliteConnection,
  demands: readonly StockDemand[],
  { allowOutOfStockSale = false }: StockDecrementOptions = {},
  now = new Date(),
): Promise<LocalStockCheck[]> {
  const stocks = await readStocks(
    tx,
    demands.map((demand) => demand.variationId),
  )
  const lowered = new Map<string, number>()
  const checks = demands.map((demand) => {
    const { reason, ...check } = checkStock(demand, stocks.get(demand.variationId))
    const maySell = check.ok || (allowOutOfStockSale && reason === 'insufficient_stock')
    if (!check.trackStock || !maySell) return reason ? { ...check, reason } : check
    const available = normalizeStockQuantity(check.available - check.requested)
    stocks.set(check.variationId, { variationId: check.variationId, trackStock: true, available })
    lowered.set(check.variationId, available)
    return { ...check, available, ok: true }
  })
  if (lowered.size > 0) {
    const updated_at = now.toISOString()
    await tx.run(
      `UPDATE pos_variations SET stock_quantity = lowered.value, updated_at = ?
       FROM json_each(?) AS lowered WHERE pos_variations.id = lowered.key`,
      [updated_at, JSON.stringify(Object.fromEntries(lowered))],
    )
    await enqueue(
      tx,
      [...lowered].map(([id, stock_quantity]) => ({
        table_name: 'pos_variations',
        record_id: id,
        operation: 'update',
        data: { id, stock_quantity, updated_at },
      })),
      now,
    )
  }
  return checks
}

export async function decrementLocalVariationStock(
  variationId: string,
  quantity: number,
  options?: StockDecrementOptions,
): Promise<LocalStockCheck> {
  try {
    const [check] = await writeTransaction((tx) => decrementStock(tx, [{ variationId, quantity }], options))
    return check!
  } catch (error) {
    console.error('Error decrementing local variation stock:', error)
    return {
      variationId,
      trackStock: true,
      available: 0,
      requested: normalizeStockQuantity(quantity),
      ok: false,
      reason: 'insufficient_stock',
    }
  }
}
