import { getCurrentUserId } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'

import { processLoyaltyForCompletedPayment } from '../loyalty-service/accrual'
import { markLocalPaymentSynced, syncPendingOfflinePayments } from './offline-payment-sync'
import type { RecordedPayment } from './payment-record'
import { type StoredLine, type StoredPayment, toSentLine, toSentPayment } from './sale-payload'
import { waitingLinks, type WithWaitingLinks } from './waiting-links'
import { findSignedInUser } from '@/services/platform/sending'

/**
 * In a transaction, a failed read throws. A plain query would answer no lines, and the sale would be sent without them.
 */
const readSale = (id: number) =>
  writeTransaction(async (tx) => ({
    payment: await tx.first<StoredPayment & WithWaitingLinks>(
      `SELECT *, ${waitingLinks} AS waiting_links FROM payments WHERE id = ?`,
      [id],
    ),
    lines: await tx.all<StoredLine>('SELECT * FROM payment_items WHERE payment_id = ?', [String(id)]),
  }))

/**
 * Sends a saved sale, its lines and its parts in one request, so that the backend has all of it or nothing. By the
 * client transaction id the backend stores it once, however often it is sent.
 */
export async function sendSale({ id }: RecordedPayment): Promise<RecordedPayment> {
  const { payment, lines } = await readSale(id)
  const userId = await findSignedInUser()
  // The backend books a sale to whoever is signed in.
  if (!payment || !userId || payment.user_id !== userId) {
    throw new Error(
      'Online insert skipped because Supabase auth is unavailable; storing payment offline for sync',
    )
  }
  const { data, error } = await supabase.rpc('sync_offline_payment', {
    p_payment: toSentPayment(payment, userId),
    p_items: lines.map((line) => toSentLine(line, userId)),
  })
  if (error) throw error
  const stored = (data as { payment?: { id: number; reference: string } } | null)?.payment
  if (!stored?.id) throw new Error('The backend answered without the payment')
  processLoyaltyForCompletedPayment(stored.id, payment)
  await markLocalPaymentSynced(payment)
  return { id: stored.id, reference: stored.reference, isLocal: false }
}

/**
 * Sends earlier sales that failed. After a short failure of the backend the next sync run may be hours away: it comes
 * when the network returns, and the network was never gone.
 */
export async function sendEarlierSales(): Promise<void> {
  try {
    const userId = await getCurrentUserId()
    if (userId) await syncPendingOfflinePayments(userId)
  } catch (error) {
    console.warn('[payments-service] Earlier sales wait for the next sync:', error)
  }
}
