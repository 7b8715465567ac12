import {
  ensureDatabaseReady,
  executeSelectParamQuery,
  safeExecuteQuery,
} from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { supabase } from '@/services/platform/supabase'

import {
  findSignedInUser,
  isRefusal,
  NotYet,
  sendInOrder,
  serializeSyncError,
} from '@/services/platform/sending'
import { processLoyaltyForCompletedPayment } from '../loyalty-service/accrual'
import {
  type SentPayment,
  type StoredLine,
  type StoredPayment,
  toSentLine,
  toSentPayment,
} from './sale-payload'
import { waitingLinks, type WithWaitingLinks } from './waiting-links'

type LocalPayment = StoredPayment & WithWaitingLinks & { missing_links?: number }

// A sale is sent without a member or shift that the backend does not have. A member who has left the shop still counts.
// When a look-up gets no answer, the sale waits for the next try: sent now, it would lose its member.

async function resolveRemoteTeamMemberId(memberId: string, ownerId: string): Promise<string | null> {
  const { data, error } = await supabase
    .from('team_members')
    .select('id')
    .eq('id', memberId)
    .eq('business_owner_id', ownerId)
    .maybeSingle()
  if (error && !isRefusal(error)) throw error
  if (!data) console.warn('[syncPendingOfflinePayments] Omitting invalid team_member_id:', memberId)
  return data?.id ?? null
}

async function resolveRemoteShiftLogId(shiftLogId: string): Promise<string | null> {
  const { data, error } = await supabase.from('shift_logs').select('id').eq('id', shiftLogId).maybeSingle()
  if (error && !isRefusal(error)) throw error
  if (!data) console.warn('[syncPendingOfflinePayments] Omitting unsynced shift_log_id:', shiftLogId)
  return data?.id ?? null
}

type Resolve = (id: string | null) => Promise<string | null>

/** A day's sales name the same few members and shifts. */
function askOnce(ask: (id: string) => Promise<string | null>): Resolve {
  const answers = new Map<string, string | null>()
  return async (id) => {
    if (!id) return null
    if (!answers.has(id)) answers.set(id, await ask(id))
    return answers.get(id)!
  }
}

const createLookUps = (userId: string) => ({
  findMember: askOnce((id) => resolveRemoteTeamMemberId(id, userId)),
  findShift: askOnce(resolveRemoteShiftLogId),
})

type LookUps = ReturnType<typeof createLookUps>

async function withBackendLinks(payment: SentPayment, lookUps: LookUps): Promise<SentPayment> {
  const [team_member_id, shift_log_id] = await Promise.all([
    lookUps.findMember(payment.team_member_id),
    lookUps.findShift(payment.shift_log_id),
  ])
  return { ...payment, team_member_id, shift_log_id }
}

async function markPaymentSyncFailure(paymentId: number, error: unknown): Promise<void> {
  const note = 'sync_attempts = COALESCE(sync_attempts, 0) + 1, last_sync_error = ?, last_sync_attempt_at = ?'
  const values = [serializeSyncError(error), new Date().toISOString()]
  await safeExecuteQuery(`UPDATE payments SET ${note} WHERE id = ?`, [...values, paymentId])
  await safeExecuteQuery(
    `UPDATE payment_items SET ${note} WHERE payment_id = ? AND sync_status = 'pending'`,
    [...values, String(paymentId)],
  )
}

/**
 * A payment that was changed here while it was being sent stays pending, so that the change follows. `client_txn_id`
 * tells whether it is still the same sale: after a sign-out, another may have its number.
 */
export async function markLocalPaymentSynced({
  id,
  client_txn_id,
  updated_at,
  waiting_links = 0,
}: Pick<LocalPayment, 'id' | 'client_txn_id' | 'updated_at' | 'waiting_links'>): Promise<void> {
  const synced = "sync_status = 'synced', last_sync_error = NULL, last_sync_attempt_at = ?"
  const now = new Date().toISOString()
  await writeTransaction(async (tx) => {
    const isSameSale = await tx.first('SELECT 1 FROM payments WHERE id = ? AND client_txn_id = ?', [
      id,
      client_txn_id,
    ])
    if (!isSameSale) return
    await tx.run('UPDATE payments SET missing_links = ? WHERE id = ?', [waiting_links, id])
    await tx.run(`UPDATE payment_items SET ${synced} WHERE payment_id = ?`, [now, String(id)])
    const { changes } = await tx.run(`UPDATE payments SET ${synced} WHERE id = ? AND updated_at IS ?`, [
      now,
      id,
      updated_at,
    ])
    if (changes === 0) return
    await tx.run(
      `UPDATE sync_queue SET status = 'complete'
       WHERE (table_name = 'payments' AND record_id = ?)
         OR (table_name = 'payment_items' AND record_id IN (SELECT id FROM payment_items WHERE payment_id = ?))`,
      [String(id), String(id)],
    )
  })
}

/** By this id the backend stores a sale once, however often it is sent. */
async function ensureClientTxnId(payment: LocalPayment): Promise<LocalPayment> {
  if (payment.client_txn_id) return payment
  const client_txn_id = randomUUID()
  const { rowsAffected } = await safeExecuteQuery('UPDATE payments SET client_txn_id = ? WHERE id = ?', [
    client_txn_id,
    payment.id,
  ])
  if (rowsAffected === 0) throw new Error('The client transaction id could not be kept')
  return { ...payment, client_txn_id }
}

/** Throws when they cannot be read: a sale must not be sent, and counted as sent, without its lines. */
const readItemsToSend = ({ id, missing_links = 0 }: LocalPayment) =>
  writeTransaction((tx) =>
    tx.all<StoredLine>(
      "SELECT * FROM payment_items WHERE payment_id = ? AND (sync_status = 'pending' OR ? > 0)",
      [String(id), missing_links],
    ),
  )

/** Returns the number of lines that went with the payment. */
async function sendPayment(stored: LocalPayment, userId: string, lookUps: LookUps): Promise<number> {
  const payment = await ensureClientTxnId(stored)
  const items = await readItemsToSend(payment)
  const p_payment = await withBackendLinks(toSentPayment(payment, userId), lookUps)
  // The backend books a sale to whoever is signed in, and that may have changed during the look-ups.
  if ((await findSignedInUser()) !== p_payment.user_id) throw new NotYet('Waits for its owner to sign in')
  const { data, error } = await supabase.rpc('sync_offline_payment', {
    p_payment,
    p_items: items.map((item) => toSentLine(item, userId)),
  })
  if (error) throw error
  const backendId = (data as { payment?: { id?: number } } | null)?.payment?.id
  if (!backendId) throw new Error('The backend answered without the payment')
  processLoyaltyForCompletedPayment(backendId, payment)
  await markLocalPaymentSynced(payment)
  return items.length
}

async function sendPendingPayments(userId: string) {
  await ensureDatabaseReady()
  const payments = await executeSelectParamQuery<LocalPayment>(
    `SELECT *, ${waitingLinks} AS waiting_links FROM payments
     WHERE sync_status = 'pending' OR (missing_links > 0 AND missing_links > ${waitingLinks})
     ORDER BY created_at, id`,
  )
  const lookUps = createLookUps(userId)
  let syncedItems = 0
  const syncedPayments = await sendInOrder(
    payments,
    async (payment) => {
      syncedItems += await sendPayment(payment, userId, lookUps)
    },
    async (payment, error) => {
      console.error('[syncPendingOfflinePayments] Failed to sync payment', payment.id, error)
      await markPaymentSyncFailure(payment.id, error)
    },
  )
  return { syncedPayments, syncedItems }
}

// Sync runs and sales both send what waits. Side by side they would send it twice.
const inTurn = createTaskQueue()

/** Sends the sales that wait on this device, oldest first. */
export const syncPendingOfflinePayments = (
  userId: string,
): Promise<{ syncedPayments: number; syncedItems: number }> => inTurn(() => sendPendingPayments(userId))
