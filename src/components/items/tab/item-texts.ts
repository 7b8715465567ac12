import type { CatalogItem } from '@/types/catalog'
import { calculateSafeStockQuantity, formatStockQuantity } from '@/utils/stock-quantity'

export const letterOf = ({ name }: CatalogItem) => ([...name][0] ?? 'I').toUpperCase()

export function stockLineOf(item: CatalogItem) {
  const sold = (item.variations ?? []).filter(({ is_active }) => is_active !== false)
  const isTracked = sold.length === 0 || sold.some(({ track_stock }) => track_stock !== false)
  if (item.track_stock === false || !isTracked) return { text: 'Stock not tracked', isOut: false }
  const quantity = calculateSafeStockQuantity(item)
  return { text: formatStockQuantity(quantity), isOut: quantity === 0 }
}

export function priceTextOf(item: CatalogItem, formatPrice: (amount: number) => string): string {
  const active = (item.variations ?? []).filter(({ is_active }) => is_active !== false)
  return active.length > 1 ? `${active.length} prices` : formatPrice((active[0] ?? item).price)
}
