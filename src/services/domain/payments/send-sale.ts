import { executeSelectQuery } from '@/services/platform/database/engine'
import type { Row } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'

import type { RecordedPayment } from './payment-record'
import { findSignedInUser } from './push-pending'

interface KeptPayment extends Row {
  user_id: string | null
  updated_at: string
}

/** A sale that was changed here while it was on its way stays pending: the next sync run sends the change. */
const markSent = (id: number, { updated_at }: KeptPayment): Promise<void> =>
  writeTransaction(async (tx) => {
    const { changes } = await tx.run(
      "UPDATE payments SET sync_status = 'synced', last_sync_error = NULL WHERE id = ? AND updated_at IS ?",
      [id, updated_at],
    )
    if (changes === 0) return
    await tx.run("UPDATE payment_items SET sync_status = 'synced' WHERE payment_id = ?", [String(id)])
    await tx.run(
      `UPDATE sync_queue SET status = 'complete'
       WHERE (table_name = 'payments' AND record_id = ?)
         OR (table_name = 'payment_items' AND record_id IN (SELECT id FROM payment_items WHERE payment_id = ?))`,
      [String(id), String(id)],
    )
  })

/**
 * Sends a sale that is kept on this device: the payment, its lines and its parts in one request, so that the backend has
 * all of it or nothing. It knows the sale by its client transaction id: repeated, also by a sync run, it stays one.
 */
export async function sendSale({ id }: RecordedPayment): Promise<RecordedPayment> {
  const [payment] = await executeSelectQuery<KeptPayment>('SELECT * FROM payments WHERE id = ?', [id])
  const lines = await executeSelectQuery('SELECT * FROM payment_items WHERE payment_id = ?', [String(id)])
  const userId = await findSignedInUser()
  // The backend gives what it is sent to whoever is signed in.
  if (!payment || !userId || (payment.user_id ?? userId) !== userId) {
    throw new Error('Supabase auth is unavailable')
  }
  const { data, error } = await supabase.rpc('sync_offline_payment', {
    p_payment: payment as Json,
    p_items: lines as Json,
  })
  if (error) throw error
  const stored = (data as { payment?: { id: number; reference: string } } | null)?.payment
  if (!stored?.id) throw new Error('The backend answered without the payment')
  await markSent(id, payment)
  return { id: stored.id, reference: stored.reference, isLocal: false }
}
