import type { SqliteConnection } from '../device/sqlite-driver'
import { ensureDatabaseReady, executeSelectQuery, persistDebugLog } from './engine'
import { itemDepartmentId } from './item-department'
import { insertRows, type Row } from './rows'
import { writeTransaction } from './transaction'

interface PaymentFields {
  reference?: string
  sync_status?: string | null
}

/**
 * Writes a sale and gives it its number on this device. It runs within the sale's own transaction, so no other sale
 * can get the same number. The backend knows the sale by its client transaction id.
 */
export async function insertPayment(tx: SqliteConnection, payment: PaymentFields): Promise<number> {
  const last = await tx.first<{ id: number | null }>('SELECT MAX(id) AS id FROM payments')
  const id = (last?.id ?? 0) + 1
  await insertRows(tx, 'payments', [{ ...payment, id, sync_status: payment.sync_status ?? 'pending' }])
  return id
}

/** The sale's number, or null when it could not be stored. */
export async function insertPaymentAutoId(payment: PaymentFields): Promise<number | null> {
  const log = (level: 'info' | 'error', message: string, data?: unknown) =>
    persistDebugLog(level, 'insertPaymentAutoId', message, data)
  if (!payment) {
    await log('error', 'data is required')
    return null
  }
  if (!(await ensureDatabaseReady())) {
    await log('error', 'database not ready')
    return null
  }
  try {
    const explicitId = await writeTransaction((tx) => insertPayment(tx, payment))
    void log('info', 'insert success', { explicitId })
    return explicitId
  } catch (error) {
    console.error('Error in insertPaymentAutoId:', error)
    await log('error', 'all insert attempts failed', {
      payloadKeys: Object.keys(payment),
      reference: payment.reference,
      error,
    })
    return null
  }
}

export interface NamedPaymentItem extends Row {
  id: string
  itemName: string | null
  variationName: string | null
  itemImage: string | null
  itemTileColor: string | null
  department_id: string | null
}

/** The lines of a sale on this device. A name is null when the catalog no longer has the item. */
export async function getPaymentItemsByPaymentId(paymentId: number | string): Promise<NamedPaymentItem[]> {
  const items = await executeSelectQuery<NamedPaymentItem>(
    `SELECT line.*, item.name AS itemName, variation.name AS variationName,
       item.image_url AS itemImage, item.tile_color AS itemTileColor,
       ${itemDepartmentId} AS department_id
     FROM payment_items line
     LEFT JOIN pos_items item ON item.id = line.item_id
     LEFT JOIN pos_variations variation ON variation.id = line.variation_id
     WHERE line.payment_id = ?`,
    // The column is text. A number would be compared as "7.0".
    [String(paymentId)],
  )
  console.log(`Fetched ${items.length} payment items for payment ${paymentId}`)
  return items
}

/** Also finds other accounts' customers. */
export async function getCustomerById(customerId: string): Promise<Row | null> {
  const [customer] = await executeSelectQuery('SELECT * FROM customers WHERE id = ?', [customerId])
  console.log(customer ? `Fetched customer ${customerId}` : `Customer ${customerId} not found`)
  return customer ?? null
}
