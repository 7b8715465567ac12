import { storeTicketCompletion, type PaidTicket } from '@/services/domain/ticket-service/completion'
import { backendNow } from '@/services/platform/backend-clock'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { enqueue, type LocalChange } from '@/services/platform/database/outbox'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { appEvents } from '@/services/platform/events'
import { maskPhone } from '@/utils/mask-phone'

import { type OfflinePayment, toPaymentItemRow, toPaymentRow } from './offline-payment-rows'
import { normalizeCartItemsForPayment, type SaleLine } from './payment-lines'
import type { RecordedPayment } from './payment-record'
import { asPaidTwice, isSecondPayment } from './second-payment'
import { assertSufficientLocalVariationStock, decrementCartVariationStock } from './stock'

const tag = 'storeOfflinePayment'

/** Gathers the diagnostic log of one sale, to write it in a single statement. */
function startLog() {
  const entries: object[] = []
  const note = (level: 'info' | 'error', message: string, data: object | null, ctx: object | null = null) =>
    entries.push({ id: randomUUID(), ts: new Date().toISOString(), level, tag, message, data, ctx })
  const ignoreFailure = (error: unknown) =>
    console.warn(`[${tag}] The diagnostic log was not written:`, error)
  const write = (tx: SqliteConnection) => insertRows(tx, 'debug_logs', entries).catch(ignoreFailure)
  return { note, write, writeAlone: () => writeTransaction(write).catch(ignoreFailure) }
}

type Log = ReturnType<typeof startLog>

async function storePayment(tx: SqliteConnection, row: OfflinePayment, log: Log): Promise<number> {
  // The callback address holds a secret, and a gateway's metadata the payer's number.
  const mobile_no = String(row.mobile_no).replace(/.*\d.*/, maskPhone)
  log.note('info', 'insert payment', { ...row, mobile_no, callback: undefined, provider_metadata: undefined })
  try {
    const id = await insertPayment(tx, row)
    log.note('info', 'payment inserted', { id })
    return id
  } catch (cause) {
    log.note('error', 'insertPaymentAutoId null', null, { payloadKeys: Object.keys(row) })
    throw new Error('Failed to insert offline payment locally - insertPaymentAutoId returned null', { cause })
  }
}

type ItemRow = ReturnType<typeof toPaymentItemRow> & { payment_id: string }

async function storeItems(tx: SqliteConnection, parentPaymentId: number, rows: ItemRow[], log: Log) {
  if (rows.length === 0) return
  log.note('info', 'insert payment_item', rows, { parentPaymentId })
  try {
    await insertRows(tx, 'payment_items', rows)
  } catch (cause) {
    log.note('error', 'insert payment_item failed', rows, { parentPaymentId })
    const variations = rows.map(({ variation_id }) => variation_id).join(', ')
    throw new Error(`Failed to insert payment item for variation ${variations}`, { cause })
  }
  log.note('info', 'payment_item inserted', { ids: rows.map(({ id }) => id) })
}

const insertionOf = (table_name: string, data: { id: string | number }): LocalChange => ({
  table_name,
  record_id: data.id,
  operation: 'insert',
  data,
})

interface Circumstances {
  isMoneyTaken?: boolean
  /** The open ticket that the sale pays. */
  ticket?: Omit<PaidTicket, 'paymentId'>
}

/**
 * Saves a sale on this device and queues it for the backend, all or nothing: the payment, its lines, the lowered stock
 * and the closed ticket. Of a second payment for the same sale only the payment is saved.
 */
export async function storeOfflinePayment(
  payment: OfflinePayment,
  cartLines: readonly SaleLine[] = [],
  { isMoneyTaken = false, ticket }: Circumstances = {},
): Promise<RecordedPayment> {
  const log = startLog()
  const now = new Date()
  const lines = normalizeCartItemsForPayment(cartLines)
  const bookedAt = backendNow().toISOString()
  const row = toPaymentRow(payment, bookedAt)
  const { reference, user_id: userId = null, location_id: locationId = null } = row
  try {
    const items = lines.map((line) => toPaymentItemRow(line, row, bookedAt))
    const { id, stockLeft, isSecond } = await writeTransaction(async (tx) => {
      const isSecond = await isSecondPayment(tx, row)
      const stored = { ...(isSecond ? asPaidTwice(row) : row), line_count: isSecond ? 0 : items.length }
      const paymentId = await storePayment(tx, stored, log)
      const itemRows = isSecond ? [] : items.map((item) => ({ ...item, payment_id: String(paymentId) }))
      await storeItems(tx, paymentId, itemRows, log)
      const made = [insertionOf('payments', { ...stored, id: paymentId })]
      await enqueue(tx, made.concat(itemRows.map((item) => insertionOf('payment_items', item))), now)
      const sold = { tag, reference, userId, locationId, now, isMoneyTaken }
      const stockLeft = isSecond ? [] : await decrementCartVariationStock(tx, lines, sold)
      if (ticket && !isSecond) await storeTicketCompletion(tx, { ...ticket, paymentId })
      await log.write(tx)
      return { id: paymentId, stockLeft, isSecond }
    })
    appEvents.emit('LOCAL_STOCK_CHANGED', stockLeft)
    return { id, reference, isLocal: true, ...(isSecond && { isSecond }) }
  } catch (error) {
    console.error('storeOfflinePayment error', error)
    void log.writeAlone()
    // Missing stock is the first thing to tell the cashier. It is only looked up after a failure, so that a good sale
    // need not wait.
    if (!isMoneyTaken) await assertSufficientLocalVariationStock(lines)
    throw error
  }
}
