// A sale may name a customer, shift log or variation that still waits to be sent itself. The backend then stores the
// sale without it. The sale notes how many were missing, and is sent again when fewer are: the backend fills the gaps.

/** The ids of new records that this device has not sent yet. */
const unsentRecords = (table: string) =>
  `SELECT record_id FROM sync_queue
   WHERE status = 'pending' AND table_name = '${table}' AND lower(operation) = 'insert'`

/** For a statement on `payments`: the number of records that the sale names and that have not left this device. */
export const waitingLinks = `(
  ifnull(payments.customer_id IN (${unsentRecords('customers')}), 0)
  + ifnull(payments.shift_log_id IN (SELECT id FROM offline_shift_logs WHERE sync_status = 'pending'), 0)
  + (SELECT count(*) FROM payment_items
     WHERE payment_id = CAST(payments.id AS TEXT) AND variation_id IN (${unsentRecords('pos_variations')})))`

export interface WithWaitingLinks {
  /** Counted before the sale is sent. A record that is sent in between only makes the sale be sent once more. */
  waiting_links?: number
}
