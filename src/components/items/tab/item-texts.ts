import type { CatalogItem } from '@/types/catalog'
import { calculateSafeStockQuantity, formatStockQuantity } from '@/utils/stock-quantity'

export const letterOf = ({ name }: CatalogItem) => ([...name][0] ?? 'I').toUpperCase()

const activeOf = ({ variations }: CatalogItem) =>
  (variations ?? []).filter(({ is_active }) => is_active !== false)

export function stockLineOf(item: CatalogItem) {
  const active = activeOf(item)
  // The item's own flag stays on when its sizes are switched off one by one.
  const tracked = active.length > 0 ? active : [item]
  if (item.track_stock === false || tracked.every(({ track_stock }) => track_stock === false))
    return { text: 'Stock not tracked', isOut: false }
  const quantity = calculateSafeStockQuantity(item)
  return { text: formatStockQuantity(quantity), isOut: quantity === 0 }
}

export function priceTextOf(item: CatalogItem, formatPrice: (amount: number) => string): string {
  const active = activeOf(item)
  return active.length > 1 ? `${active.length} prices` : formatPrice((active[0] ?? item).price)
}
