import { backendNow } from '@/services/platform/backend-clock'
import { getCachedUserId } from '@/services/platform/database/engine'
import { getCurrentUserId } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { appEvents } from '@/services/platform/events'
import { getNetworkStatus } from '@/services/platform/network-probe'
import type { CartLine } from '@/types/cart'
import { messageOf } from '@/utils/errors'
import { roundToCents } from '@/utils/money'
import { createSingleFlight } from '@/utils/single-flight'

import { paidLinesOf } from '../cart/ticket-lines'
import { findTicketIdOf, operatorId, showTicketPaid } from '../cart/ticket-payment'
import { getCurrentLocationId } from '../location-fallback-service'
import { renumberTicketPayment } from '../ticket-service/completion'
import { requestTicketSync } from '../ticket-service/outbox'
import { type PaymentAttributionOverride, resolvePaymentTeamContext } from './attribution'
import { storeOfflinePayment } from './offline-payment-store'
import { type NormalizedSaleLine, normalizeCartItemsForPayment, type SaleLine } from './payment-lines'
import { generateClientTxnId, type PaymentApiSource, type RecordedPayment } from './payment-record'
import { sendEarlierSales, sendSale } from './send-sale'
import { PAID_TWICE } from './second-payment'
import { settleLines } from './settled-lines'
import { flushInventoryMovementsBestEffort } from './stock'

/** Whose sale it is, and where it is made. */
export interface SaleOrigin {
  userId: string | null
  locationId: string | null
}

/** Read it before the first `await`: the register may be signed out at any moment. */
export const currentSaleOrigin = (): SaleOrigin => ({
  userId: getCachedUserId(),
  locationId: getCurrentLocationId(),
})

/** What is passed to every function of `record-sale.ts`. */
export interface SaleDetails {
  amount: number
  cartItems?: readonly SaleLine[]
  customerId?: string | null
  discountAmount?: number
  discountId?: string | null
  /** The open ticket that is completed with the sale. Left out, it is the one that the lines name. */
  ticketId?: string | null
  /** False when the caller knows that the backend is out of reach. */
  isOnline?: boolean
  attribution?: PaymentAttributionOverride | null
  /**
   * Make one before the first try, and pass the same when the recording is repeated (after a failure, a reload, a
   * double tap). The sale is then completed, never made twice.
   */
  clientTxnId?: string
  /** From a caller that awaits something before the recording, such as a gateway's answer. */
  origin?: SaleOrigin
  /** Which sale is paid. A second payment for the same sale counts as "Paid Twice", whichever way each was made. */
  saleId?: string | null
  /** ISO time at which the money was taken; by default now. */
  takenAt?: string
  /** The customer has paid, and that cannot be undone: neither the policy nor the stock refuses the sale any more. */
  isMoneyTaken?: boolean
  /** Called when the sale is safe on this device. The recorder answers later, when it has tried to send the sale. */
  onSaved?: (payment: RecordedPayment) => void
}

interface Sale extends SaleDetails {
  /** The recorder's name, for the log. */
  tag: string
  /** The columns in which one way of paying differs from another. */
  payment: {
    reference: string
    api_source: PaymentApiSource
    payment_method: string
    [column: string]: unknown
  }
  /** What listeners hear besides the sale's id. */
  announced?: { creditSale?: boolean; provider?: string }
  /** Throws unless this register may take the payment now. */
  assertAllowed?: () => Promise<void>
}

// A sale is first saved on this device, whole, and then sent. When the network or the app fails in between, the next
// sync run sends it.

/**
 * In a transaction, a failed read throws. A plain query would answer that there is no sale, and the stock would be
 * lowered twice.
 */
async function findSavedSale(clientTxnId: string): Promise<RecordedPayment | null> {
  const payment = await writeTransaction((tx) =>
    tx.first<{ id: number; reference: string; payment_status: string | null }>(
      'SELECT id, reference, payment_status FROM payments WHERE client_txn_id = ?',
      [clientTxnId],
    ),
  )
  if (!payment) return null
  const { id, reference, payment_status } = payment
  return { id, reference, isLocal: true, ...(payment_status === PAID_TWICE && { isSecond: true }) }
}

/** Stands for a deleted item or variation: the backend stores such a line without the link. */
const DELETED_ID = '00000000-0000-0000-0000-000000000000'

/**
 * A ticket's line loses its ids when its item is deleted. It is stored all the same, because reports add up a sale's
 * lines. When no line has ids, none is stored: reports then take the sale's amount.
 */
function soldItemsOf({ cartItems = [], payment }: Sale): (SaleLine & NormalizedSaleLine)[] {
  const lines = normalizeCartItemsForPayment(cartItems)
  if (lines.length > 0 && !lines.some((line) => line.item_id && line.variation_id)) {
    const method = payment.payment_method
    console.warn(`No valid payment items to insert for ${method} payment (missing variation_id/item_id)`)
    return []
  }
  return lines.map((line) => ({
    ...line,
    item_id: line.item_id ?? DELETED_ID,
    ...(!line.variation_id && { variation_id: DELETED_ID, track_stock: false }),
  }))
}

const ticketIdOf = ({ ticketId, cartItems }: Sale): string | null => ticketId ?? findTicketIdOf(cartItems)

async function saveSale(sale: Sale, clientTxnId: string, origin: SaleOrigin): Promise<RecordedPayment> {
  const { isMoneyTaken } = sale
  const userId = origin.userId ?? (await getCurrentUserId())
  if (!userId) throw new Error('Authentication required')
  if (!isMoneyTaken) await sale.assertAllowed?.()
  const { teamMemberId, shiftLogId } = await resolvePaymentTeamContext(sale.tag, sale.attribution)
  const now = backendNow().toISOString()
  const row = {
    created_at: sale.takenAt ?? now,
    updated_at: now,
    ...sale.payment,
    amount: sale.amount,
    customer_id: sale.customerId || null,
    discount_amount: roundToCents(sale.discountAmount ?? 0),
    discount_id: sale.discountId ?? null,
    client_txn_id: clientTxnId,
    sale_id: sale.saleId ?? null,
    user_id: userId,
    team_member_id: teamMemberId,
    shift_log_id: shiftLogId,
    location_id: origin.locationId,
  }
  const items = settleLines(soldItemsOf(sale), sale)
  const ticketId = ticketIdOf(sale)
  const ticket = ticketId
    ? {
        ticketId,
        clientTxnId,
        completedBy: operatorId(),
        amount: sale.amount,
        lines: paidLinesOf(ticketId, (sale.cartItems ?? []) as readonly CartLine[], origin.locationId),
      }
    : undefined
  try {
    return await storeOfflinePayment(row, items, { isMoneyTaken, ticket })
  } catch (error) {
    if (getCachedUserId() === userId) throw error
    // The register was signed out meanwhile: the catalog is gone, and the cashier cannot try again. So the stock is not
    // checked.
    return storeOfflinePayment(row, items, { isMoneyTaken: true, ticket })
  }
}

const ANNOUNCE_AFTER_MS = 500

/** Returns the backend's payment, or the one saved here when it could not be sent. */
async function sendAndAnnounce(saved: RecordedPayment, { tag, announced }: Sale): Promise<RecordedPayment> {
  try {
    const sent = await sendSale(saved)
    setTimeout(
      () =>
        appEvents.emit('TRANSACTION_CREATED', { paymentId: sent.id, timestamp: Date.now(), ...announced }),
      ANNOUNCE_AFTER_MS,
    )
    void sendEarlierSales()
    return saved.isSecond ? { ...sent, isSecond: true } : sent
  } catch (error) {
    console.warn(`[${tag}] ${messageOf(error)}`)
    return saved
  }
}

/** Sends a saved sale, but does not wait for a backend that is out of reach. */
async function finishSale(saved: RecordedPayment, sale: Sale): Promise<RecordedPayment> {
  void flushInventoryMovementsBestEffort()
  if (sale.isOnline === false) return saved
  const sent = sendAndAnnounce(saved, sale)
  const savedIfOffline = async () => {
    if ((await getNetworkStatus()).isConnected) return sent
    console.log(`[${sale.tag}] network pre-check reported offline; attempting Supabase insert anyway`)
    return saved
  }
  return Promise.race([sent, savedIfOffline()])
}

/** Called after the sale was sent, so that the ticket's note names the payment by the backend's number. */
async function sendTicketCompletion(ticketId: string, saved: RecordedPayment, sent: RecordedPayment) {
  if (!sent.isLocal) {
    await renumberTicketPayment(ticketId, saved.id, sent.id).catch((error) =>
      console.warn("[payments-service] The ticket keeps this device's payment number:", error),
    )
  }
  requestTicketSync()
}

const saving = createSingleFlight<RecordedPayment>()
const sending = createSingleFlight<RecordedPayment>()

/** Two calls for one sale, such as a double tap makes, are one recording. */
export async function makeSale(sale: Sale): Promise<RecordedPayment> {
  const { origin = currentSaleOrigin(), clientTxnId = generateClientTxnId() } = sale
  const saveOnce = async () =>
    (sale.clientTxnId ? await findSavedSale(clientTxnId) : null) ?? saveSale(sale, clientTxnId, origin)
  try {
    const saved = await saving.run(saveOnce, clientTxnId)
    const ticketId = ticketIdOf(sale)
    if (ticketId && !saved.isSecond) showTicketPaid(ticketId)
    sale.onSaved?.(saved)
    const sent = await sending.run(() => finishSale(saved, sale), clientTxnId)
    if (ticketId && !saved.isSecond) await sendTicketCompletion(ticketId, saved, sent)
    return sent
  } catch (error) {
    console.error(`[${sale.tag}]`, error)
    throw error
  }
}
