import { supabase } from '@/services/platform/supabase'

import { syncPendingInventoryMovements } from '../inventory-sync'
import { clientTxnIdOf } from '../payment-record'
import type { PaymentRow } from '../stored-payments'

/**
 * A sale takes its stock before the customer has paid. When the payment fails, the stock is given back. When it is
 * reported as paid after all, the stock is taken again. Safe to repeat, also from another register.
 */
export async function matchStockToResult({ reference, user_id }: PaymentRow, isPaid: boolean): Promise<void> {
  if (!isPaid) await syncPendingInventoryMovements(user_id)
  const { data: movements } = await supabase
    .from('inventory_movements')
    .select()
    .match({ reference_type: 'sale', reference_id: reference })
    .throwOnError()
  const counterIdOf = (id: string) => clientTxnIdOf(`counter:${id}`)
  // A movement that was taken back has a counter movement, whose id is worked out from its own.
  const notReversed = movements.filter(({ id }) => !movements.some((other) => other.id === counterIdOf(id)))
  for (const { id, variation_id, quantity_delta, location_id, created_at } of notReversed) {
    const isTaken = quantity_delta < 0
    if (isTaken === isPaid) continue
    await supabase
      .rpc('record_inventory_movement', {
        p_client_movement_id: counterIdOf(id),
        p_variation_id: variation_id,
        p_movement_type: isPaid ? 'sale_deduction' : 'sale_reversal',
        p_quantity_delta: -quantity_delta,
        p_location_id: location_id,
        p_reference_type: 'sale',
        p_reference_id: reference,
        // Dated like the sale: a stock count made since then already includes it.
        p_happened_at: created_at,
      })
      .throwOnError()
  }
}
