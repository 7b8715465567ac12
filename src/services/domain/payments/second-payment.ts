import type { Row } from '@/services/platform/database/rows'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

export const PAID_TWICE = 'Paid Twice'

/** Money that is in, or that a customer owes. One that is awaited or has failed leaves the sale to another payment. */
const pays = "lower(payment_status) IN ('completed', 'success', 'paid', 'partial', 'unpaid')"

/**
 * Two payments for one sale may come in the same moment, as when a phone pays while the cashier takes cash. Asked in the
 * transaction that stores a payment, so that one of them is the first, whatever is cut off in between.
 */
export async function isSecondPayment(
  tx: SqliteConnection,
  { sale_id, client_txn_id }: Row,
): Promise<boolean> {
  if (!sale_id) return false
  const first = await tx.first(
    `SELECT 1 FROM payments WHERE sale_id = ? AND client_txn_id IS NOT ? AND ${pays}`,
    [sale_id, client_txn_id],
  )
  return first !== null
}

/** It stands among the transactions, where its status keeps it out of all sums. */
export const asPaidTwice = <Payment extends Row>(payment: Payment): Payment => ({
  ...payment,
  payment_status: PAID_TWICE,
  callback_status: PAID_TWICE,
  status_reason: 'The sale was paid already: give this money back',
})
