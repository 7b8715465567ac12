import { getCurrentUserId } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { appEvents } from '@/services/platform/events'

import { getCurrentLocationId } from '../location-fallback-service'
import { type PaymentAttributionOverride, resolvePaymentTeamContext } from './attribution'
import { getNetworkStatus } from '@/services/platform/network-probe'
import { storeOfflinePayment } from './offline-payment-store'
import { normalizeCartItemsForPayment, type SaleLine } from './payment-lines'
import { generateClientTxnId, type PaymentApiSource, type RecordedPayment } from './payment-record'
import { messageOf } from '@/services/platform/push-pending'
import { sendEarlierSales, sendSale } from './send-sale'
import { flushInventoryMovementsBestEffort } from './stock'

export interface Sale {
  /** The recorder's name, for the log. */
  tag: string
  /** The columns in which one way of paying differs from another. */
  payment: {
    reference: string
    amount: number
    api_source: PaymentApiSource
    payment_method: string
    [column: string]: unknown
  }
  lines: readonly SaleLine[]
  attribution?: PaymentAttributionOverride | null
  /** Throws unless this register may take the payment now. */
  assertAllowed?: () => Promise<void>
  /** False when the caller knows that the backend is out of reach. */
  isOnline: boolean
  /** What an earlier try to record the same sale is found by. */
  clientTxnId?: string
}

// A sale is first kept on this device, whole, and then sent. Wherever the network or the app ends in between, the next
// sync run finds what is missing, and nothing that follows can fail the sale any more.

/** Fails when it cannot be read: a plain query would answer no sale then, and its stock would be lowered twice. */
async function findKeptSale(clientTxnId: string): Promise<RecordedPayment | null> {
  const payment = await writeTransaction((tx) =>
    tx.first<Omit<RecordedPayment, 'isLocal'>>('SELECT id, reference FROM payments WHERE client_txn_id = ?', [
      clientTxnId,
    ]),
  )
  return payment && { ...payment, isLocal: true }
}

async function keepSale(sale: Sale, clientTxnId: string): Promise<RecordedPayment> {
  const { tag, payment, lines, attribution, assertAllowed } = sale
  await assertAllowed?.()
  const items = normalizeCartItemsForPayment(lines).filter((line) => line.item_id && line.variation_id)
  if (items.length === 0 && lines.length > 0) {
    const method = payment.payment_method
    console.warn(`No valid payment items to insert for ${method} payment (missing variation_id/item_id)`)
  }
  const { teamMemberId, shiftLogId } = await resolvePaymentTeamContext(tag, attribution)
  const now = new Date().toISOString()
  const row = {
    created_at: now,
    updated_at: now,
    ...payment,
    client_txn_id: clientTxnId,
    user_id: (await getCurrentUserId()) ?? undefined,
    team_member_id: teamMemberId,
    shift_log_id: shiftLogId,
    location_id: getCurrentLocationId(),
    sync_status: 'pending',
  }
  return storeOfflinePayment(row, items)
}

const ANNOUNCE_AFTER_MS = 500

/** Answers the backend's payment; the one kept here when the backend does not take it. */
async function sendAndAnnounce(kept: RecordedPayment, { tag, payment }: Sale): Promise<RecordedPayment> {
  try {
    const sent = await sendSale(kept)
    const details = payment.api_source === 'CREDIT_SALE' ? { creditSale: true } : {}
    setTimeout(
      () => appEvents.emit('TRANSACTION_CREATED', { paymentId: sent.id, timestamp: Date.now(), ...details }),
      ANNOUNCE_AFTER_MS,
    )
    void sendEarlierSales()
    return sent
  } catch (error) {
    console.warn(`[${tag}] ${messageOf(error)}`)
    return kept
  }
}

/** Sends a sale that is kept here, but lets nobody wait for a backend that is out of reach. */
async function finishSale(kept: RecordedPayment, sale: Sale): Promise<RecordedPayment> {
  void flushInventoryMovementsBestEffort()
  if (!sale.isOnline) return kept
  const sent = sendAndAnnounce(kept, sale)
  const answerWithoutBackend = async () => {
    if ((await getNetworkStatus()).isConnected) return sent
    console.log(`[${sale.tag}] network pre-check reported offline; attempting Supabase insert anyway`)
    return kept
  }
  return Promise.race([sent, answerWithoutBackend()])
}

const running = new Map<string, Promise<RecordedPayment>>()

async function record(sale: Sale, clientTxnId: string): Promise<RecordedPayment> {
  try {
    const known = sale.clientTxnId ? await findKeptSale(clientTxnId) : null
    return await finishSale(known ?? (await keepSale(sale, clientTxnId)), sale)
  } catch (error) {
    console.error(`[${sale.tag}]`, error)
    throw error
  }
}

/** Two calls for one sale, such as a double tap makes, are one recording. */
export function makeSale(sale: Sale): Promise<RecordedPayment> {
  const clientTxnId = sale.clientTxnId ?? generateClientTxnId()
  const recording =
    running.get(clientTxnId) ?? record(sale, clientTxnId).finally(() => running.delete(clientTxnId))
  running.set(clientTxnId, recording)
  return recording
}
