import {
  dropWaitingCounts,
  readWaitingCounts,
  sendMovementsBefore,
} from '@/services/domain/payments/inventory-sync'
import { executeSelectParamQuery } from '@/services/platform/database/engine'
import { isDeviceOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { withTimeLimit } from '@/utils/time'

/** Whoever counts goods does not wait longer for the network. */
const STOCK_READ_MS = 2000

async function readStockNow(variationId: string): Promise<number | null> {
  if (!(await isDeviceOnline()) || (await readWaitingCounts()).has(variationId)) return null
  const { data } = await supabase
    .from('pos_variations')
    .select('stock_quantity')
    .eq('id', variationId)
    .maybeSingle()
  const [waiting] = await executeSelectParamQuery<{ moved: number }>(
    `SELECT ifnull(sum(quantity_delta), 0) AS moved FROM inventory_movements
     WHERE variation_id = ? AND sync_status = 'pending'`,
    [variationId],
  )
  return data && data.stock_quantity + (waiting?.moved ?? 0)
}

/** The stock as the backend will have it once it knows what was sold here. Null when it cannot be told at once. */
export const findStockNow = (variationId: string): Promise<number | null> =>
  withTimeLimit(
    readStockNow(variationId).catch(() => null),
    STOCK_READ_MS,
    () => null,
  )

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
