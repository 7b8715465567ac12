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
  /** What the backend had at a recount. Absent where that is not known, as offline. */
  storedQuantity?: number | null
}

/** Whole units that came or went. Under its id it counts once, however often it is saved. */
export interface StockMove {
  id: string
  type: StockAdjustmentType
  by: number
}
