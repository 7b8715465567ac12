import type { Row } from '@/services/platform/database/rows'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

export const PAID_TWICE = 'Paid Twice'

/** Money that the shop has, or that a customer owes. A payment that is pending or has failed does not count. */
const pays = "lower(payment_status) IN ('completed', 'success', 'paid', 'partial', 'unpaid')"

/**
 * A phone may pay for a sale while the cashier takes cash for it. Call this in the transaction that stores the payment:
 * then exactly one of the two is the first.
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
