import { isSoldOut } from '@/services/domain/cart/line-stock'
import type { CartLine } from '@/types/cart'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import { toCents } from '@/utils/money'

export const variationCountOf = ({ variations = [] }: CatalogItem): number => variations.length

export const activeVariationsOf = ({ variations = [] }: CatalogItem): ItemVariation[] =>
  variations.filter((variation) => variation.is_active !== false)

export function defaultVariationOf(item: CatalogItem): ItemVariation | undefined {
  const active = activeVariationsOf(item)
  const candidates = active.length > 0 ? active : (item.variations ?? [])
  return candidates.find((variation) => variation.is_default) ?? candidates[0]
}

/** Without a variation the item's own stock decides. */
export const isVariationSoldOut = (
  item: CatalogItem,
  variation?: ItemVariation,
  allowOutOfStockSales = false,
): boolean => !allowOutOfStockSales && isSoldOut(item, variation ?? item)

export function isItemSoldOut(item: CatalogItem, allowOutOfStockSales: boolean): boolean {
  const active = activeVariationsOf(item)
  return active.length > 0
    ? active.every((variation) => isVariationSoldOut(item, variation, allowOutOfStockSales))
    : isVariationSoldOut(item, defaultVariationOf(item), allowOutOfStockSales)
}

/** What a tap on an item leads to. */
export type TapOutcome =
  { type: 'customize' | 'choose-variation' | 'sold-out' } | { type: 'add'; variation?: ItemVariation }

export function outcomeOfTap(
  item: CatalogItem,
  { hasModifiers, allowOutOfStockSales }: { hasModifiers: boolean; allowOutOfStockSales: boolean },
): TapOutcome {
  if (hasModifiers) return { type: 'customize' }
  if (isItemSoldOut(item, allowOutOfStockSales)) return { type: 'sold-out' }
  return variationCountOf(item) > 1
    ? { type: 'choose-variation' }
    : { type: 'add', variation: defaultVariationOf(item) }
}

/** The line to which one more of the same is added. One with options or an older price costs something else. */
export const findPlainLine = (lines: CartLine[], { id, item_id, price }: ItemVariation) =>
  lines.find(
    (line) =>
      line.item_id === item_id &&
      line.variation_id === id &&
      !line.modifiers?.length &&
      (line.customPrice !== undefined || toCents(line.price) === toCents(price)),
  )

/** Stands in for an item's picture. */
export const initialsOf = (name: string): string => [...name].slice(0, 2).join('').toUpperCase()
