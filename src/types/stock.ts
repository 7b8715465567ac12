export type StockAdjustmentType = 'received' | 'recount' | 'damage' | 'theft' | 'loss' | 'return'

/** The answer of a stock sheet. It is stored together with the form that opened the sheet. */
export interface StockAdjustment {
  variationId: string
  itemId: string
  newQuantity: number
  previousQuantity: number
  /** Negative for removals. */
  adjustmentAmount: number
  adjustmentType: StockAdjustmentType
  unitAbbreviation: string
  unitName: string
  variationName: string
  timestamp: string
}

/** Whole units that were added, removed or counted. However often it is saved, it counts once under its id. */
export type StockMove = { id: string; type: StockAdjustmentType } & (
  { by: number; counted?: never } | { counted: number; at: string }
)
