import type { StockAdjustment, StockAdjustmentType } from '@/types/stock'

export const STOCK_ADJUSTED_EVENT = 'STOCK_ADJUSTED_EVENT'

const WHOLE_UNITS = 'Stock is counted in whole units.'
const TOO_MANY = 'That is more than a stock can be. Is it a barcode?'

/** Shorter than any barcode. */
const MOST_UNITS = 9_999_999

/** What is wrong with a number of units; undefined when it can be a stock. */
export function findStockProblem(units: number): string | undefined {
  if (!Number.isInteger(units)) return WHOLE_UNITS
  return units > MOST_UNITS ? TOO_MANY : undefined
}

interface Reason {
  label: string
  title: string
  inputLabel: string
  /** The sign with which the amount is applied; 0 sets the stock to it. */
  effect: 1 | 0 | -1
}

export const REASONS: Record<StockAdjustmentType, Reason> = {
  received: { label: 'Stock received', title: 'Stock Received', inputLabel: 'Received', effect: 1 },
  recount: {
    label: 'Inventory re-count',
    title: 'Inventory Re-count',
    inputLabel: 'New quantity',
    effect: 0,
  },
  damage: { label: 'Damage', title: 'Damage', inputLabel: 'Remove stock', effect: -1 },
  theft: { label: 'Theft', title: 'Theft', inputLabel: 'Remove stock', effect: -1 },
  loss: { label: 'Loss', title: 'Loss', inputLabel: 'Remove stock', effect: -1 },
  return: { label: 'Restock return', title: 'Restock Return', inputLabel: 'Received', effect: 1 },
}

export const isReason = (text: unknown): text is StockAdjustmentType =>
  Object.keys(REASONS).includes(String(text))

/** Whose stock is adjusted. */
export interface StockSubject {
  variation: { id: string; item_id?: string; name?: string; stock_quantity?: number | null }
  unitAbbreviation?: string
  unitName?: string
}

export interface StockSheetProps extends StockSubject {
  /** `onClose` follows. */
  onAdjusted: (adjustment: StockAdjustment) => void
  onClose: () => void
}

/** Below 0 when more is removed than there is. */
export function totalAfter(stock: number, type: StockAdjustmentType, amount: number): number {
  const { effect } = REASONS[type]
  return effect ? stock + amount * effect : amount
}

export function toStockAdjustment(
  { variation, unitAbbreviation, unitName }: StockSubject,
  adjustmentType: StockAdjustmentType,
  amount: number,
  now: Date,
): StockAdjustment {
  const previousQuantity = variation.stock_quantity ?? 0
  const newQuantity = totalAfter(previousQuantity, adjustmentType, amount)
  return {
    variationId: variation.id,
    itemId: variation.item_id ?? '',
    newQuantity,
    previousQuantity,
    adjustmentAmount: newQuantity - previousQuantity,
    adjustmentType,
    unitAbbreviation: unitAbbreviation || 'units',
    unitName: unitName || 'units',
    variationName: variation.name || 'Variation',
    timestamp: now.toISOString(),
  }
}
