import { dropWaitingCounts, sendMovementsBefore } from '@/services/domain/payments/inventory-sync'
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

async function sendAdjustment(adjustment: StockAdjustment): Promise<void> {
  const { variationId, newStockQuantity } = adjustment
  await sendMovementsBefore(variationId)
  const { error } = await supabase.rpc('adjust_variation_stock_and_log', {
    p_variation_id: variationId,
    p_new_stock_quantity: Math.max(0, newStockQuantity),
    p_user_id: adjustment.userId,
    p_adjustment_type: adjustment.adjustmentType,
    p_adjustment_amount: adjustment.adjustmentAmount,
    p_previous_stock: adjustment.previousStock,
    p_notes: adjustment.notes ?? null,
  })
  if (!error) return dropWaitingCounts(variationId)
  console.error('Error calling adjust_variation_stock_and_log function:', error)
  throw error
}

/** Sets a variation's stock on the backend, which also books why. False when that failed. */
export async function adjustVariationStock(adjustment: StockAdjustment): Promise<boolean> {
  const { variationId, newStockQuantity } = adjustment
  console.log('Adjusting stock for variation:', variationId, 'New Qty:', newStockQuantity)
  try {
    await sendAdjustment(adjustment)
  } catch (error) {
    console.error('Error in adjustVariationStock service:', error)
    return false
  }
  console.log('Stock adjusted and logged successfully for variation:', variationId)
  return true
}
