import { getAvailableStock, isTrackedVariation } from '@/services/domain/cart/line-stock'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

import { activeVariationsOf, isVariationSoldOut } from '../library/item-offer'

/** A whole number of at least 1, and of tracked goods no more than there are. */
export function capQuantity(
  item: CatalogItem,
  variation: ItemVariation | undefined,
  wanted: number,
  allowOutOfStockSales: boolean,
): number {
  const quantity = Math.max(1, normalizeStockQuantity(wanted))
  const stocked = variation ?? item
  return allowOutOfStockSales || !isTrackedVariation(item, stocked)
    ? quantity
    : Math.min(quantity, Math.max(1, getAvailableStock(item, stocked)))
}

/** What a picker opens with. The default variation of the catalog plays no part. */
export function firstOffered(item: CatalogItem, allowOutOfStockSales: boolean): ItemVariation | undefined {
  const active = activeVariationsOf(item)
  return active.find((variation) => !isVariationSoldOut(item, variation, allowOutOfStockSales)) ?? active[0]
}
