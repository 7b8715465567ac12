export type StockAdjustmentType = 'received' | 'recount' | 'damage' | 'theft' | 'loss' | 'return'

/** What a stock sheet answers. Nothing is stored before the form that opened it is saved. */
export interface StockAdjustment {
  variationId: string
  itemId: string
  /** Not rounded. */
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

/** Whole units that came or went. Under its id it counts once, however often it is saved. */
export interface StockMove {
  id: string
  type: StockAdjustmentType
  by: number
}
