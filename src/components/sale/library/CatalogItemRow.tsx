import { memo } from 'react'

import type { CatalogItem } from '@/types/catalog'

import { defaultVariationOf, isItemSoldOut, variationCountOf } from './item-offer'
import { ItemCard } from './ItemCard'
import { ItemLine } from './ItemLine'

export type ViewMode = 'grid' | 'list'

interface CatalogItemRowProps {
  item: CatalogItem
  viewMode: ViewMode
  isTablet: boolean
  allowOutOfStockSales: boolean
  formatPrice: (amount: number) => string
  onPress: (item: CatalogItem) => void
}

/** One item to tap, as a card or as a line of a list. */
export const CatalogItemRow = memo(function CatalogItemRow({
  item,
  viewMode,
  isTablet,
  allowOutOfStockSales,
  formatPrice,
  onPress,
}: CatalogItemRowProps) {
  const isSoldOut = isItemSoldOut(item, allowOutOfStockSales)
  const count = variationCountOf(item)
  const isGrid = viewMode === 'grid'
  const price =
    count > 1
      ? `${count} ${isGrid ? 'Opts' : 'Prices'}`
      : formatPrice(defaultVariationOf(item)?.price || item.price)

  const shown = { item, price, isSoldOut, onPress: () => onPress(item) }
  return isGrid ? <ItemCard {...shown} /> : <ItemLine {...shown} isTablet={isTablet} />
})
