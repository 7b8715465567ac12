import { asSqlBoolean } from '@/services/platform/database/engine'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

interface Stocked {
  track_stock?: boolean | null
  stock_quantity?: number | null
}

/** Both must be tracked. A missing flag counts as tracked. */
export const isTrackedVariation = (item: Stocked, variation: Stocked): boolean =>
  asSqlBoolean(item.track_stock, true) === 1 && asSqlBoolean(variation.track_stock, true) === 1

export const getAvailableStock = (item: Stocked, variation: Stocked): number =>
  normalizeStockQuantity(variation.stock_quantity ?? item.stock_quantity)

/** Whether a register that sells only what it has must refuse it. */
export const isSoldOut = (item: Stocked, variation: Stocked): boolean =>
  isTrackedVariation(item, variation) && getAvailableStock(item, variation) === 0
