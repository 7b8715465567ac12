import { numberFormat } from './number-format'

interface Stocked {
  stock_quantity?: number | null
}

export interface StockedItem extends Stocked {
  variations?: (Stocked & { is_active?: boolean | null })[] | null
}

/** The stock of an item: that of its active variations, or its own when it has none. Never below 0. */
export function calculateSafeStockQuantity(item: StockedItem | null | undefined): number {
  if (!item) return 0
  const holders = item.variations?.length
    ? item.variations.filter((variation) => variation.is_active !== false)
    : [item]
  return Math.max(
    0,
    holders.reduce((sum, holder) => sum + (holder.stock_quantity ?? 0), 0),
  )
}

export function formatStockQuantity(
  quantity: number,
  { showUnit = true, pluralUnit = 'in stock', singularUnit = 'in stock' } = {},
): string {
  if (quantity <= 0) return 'Out of stock'
  const unit = quantity === 1 ? singularUnit : pluralUnit
  return showUnit ? `${numberFormat().format(quantity)} ${unit}` : numberFormat().format(quantity)
}

export function normalizeStockQuantity(value: unknown): number {
  const quantity = Number(value ?? 0)
  return Number.isFinite(quantity) ? Math.max(0, Math.floor(quantity)) : 0
}
