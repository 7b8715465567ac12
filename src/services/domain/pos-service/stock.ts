import { supabase } from '@/services/platform/supabase'

interface StockAdjustment {
  variationId: string
  newStockQuantity: number
  userId: string
  adjustmentType: string
  adjustmentAmount: number
  previousStock: number
  notes?: string | null
}

/** Sets a variation's stock on the backend, which also books why. */
export async function adjustVariationStock(adjustment: StockAdjustment): Promise<boolean> {
  const { variationId, newStockQuantity } = adjustment
  console.log('Adjusting stock for variation:', variationId, 'New Qty:', newStockQuantity)
  const { error } = await supabase.rpc('adjust_variation_stock_and_log', {
    p_variation_id: variationId,
    p_new_stock_quantity: Math.max(0, newStockQuantity),
    p_user_id: adjustment.userId,
    p_adjustment_type: adjustment.adjustmentType,
    p_adjustment_amount: adjustment.adjustmentAmount,
    p_previous_stock: adjustment.previousStock,
    p_notes: adjustment.notes ?? null,
  })
  if (error) {
    console.error('Error calling adjust_variation_stock_and_log function:', error)
    console.error('Error in adjustVariationStock service:', error)
    return false
  }
  console.log('Stock adjusted and logged successfully for variation:', variationId)
  return true
}
