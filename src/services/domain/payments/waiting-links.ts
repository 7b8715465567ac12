// The backend stores a sale without the customer, shift log or variation that it does not know yet. No sale is held
// back for them. It notes how many were still on this device when it was sent, and is sent again when they have become
// fewer: the backend then fills the gaps.

const madeHere = (table: string) =>
  `SELECT record_id FROM sync_queue
   WHERE status = 'pending' AND table_name = '${table}' AND lower(operation) = 'insert'`

/** For a statement on `payments`: the number of records that the sale names and that have not left this device. */
export const waitingLinks = `(
  ifnull(payments.customer_id IN (${madeHere('customers')}), 0)
  + ifnull(payments.shift_log_id IN (SELECT id FROM offline_shift_logs WHERE sync_status = 'pending'), 0)
  + (SELECT count(*) FROM payment_items
     WHERE payment_id = CAST(payments.id AS TEXT) AND variation_id IN (${madeHere('pos_variations')})))`

export interface WithWaitingLinks {
  /** Counted before anything is asked of the backend: one that leaves meanwhile only costs a repeat. */
  waiting_links?: number
}
