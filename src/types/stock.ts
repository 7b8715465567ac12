export type StockAdjustmentType = 'received' | 'recount' | 'damage' | 'theft' | 'loss' | 'return'

/** What a stock sheet answers. Nothing is stored before the form that opened it is saved. */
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

/** Whole units that came or went, or were counted at a moment. Under its id it counts once, however often it is saved. */
export type StockMove = { id: string; type: StockAdjustmentType } & (
  { by: number; counted?: never } | { counted: number; at: string }
)
