import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketLineRow } from '@/types/ticket'

import { logTicketChange } from './change-log'
import { changeCopy, findKnownBundle, findPendingStatus, nextWriteTime, requestTicketSync } from './outbox'
import { outbox, readCache } from './local-tables'
import { patchCachedTicket } from './read-cache'

export interface PaidTicket {
  ticketId: string
  /** What the ticket's note names the payment by. */
  paymentId: string | number
  /** Null when nobody is clocked in. */
  completedBy: string | null
  /** What was paid. It becomes the ticket's total, which a merge or split has left without its additive taxes. */
  amount?: number
  /** `client_txn_id` of the sale: a ticket is paid once. */
  clientTxnId?: string | null
  /** What was paid for. Left out, whatever is on the ticket. */
  lines?: PaidLines
}

/** The lines of a sale, and those that its register had taken up with the ticket. */
export interface PaidLines {
  items: readonly TicketLineRow[]
  loaded: readonly TicketLineRow[]
}

/** A payment that the backend has yet to hear of, of a ticket that is otherwise unchanged here. */
export interface PendingTicketCompletion {
  /** The ticket's. */
  id: string
  completed_by: string | null
  completed_at: string
  notes: string
  /** Null leaves the ticket's own. */
  total_amount: number | null
}

const noteOf = (paymentId: PaidTicket['paymentId']) => `Completed with payment ID: ${paymentId}`

/**
 * Closes a paid ticket on this device, inside the transaction of its sale. It needs neither the network nor the ticket,
 * and changes nothing here when that is closed already. Call `requestTicketSync` once the transaction has ended.
 */
export async function keepTicketCompletion(
  tx: SqliteConnection,
  { ticketId: id, paymentId, completedBy, amount, clientTxnId, lines }: PaidTicket,
): Promise<void> {
  const ticket = (await findKnownBundle(tx, id))?.ticket
  const isCompleted = ((await findPendingStatus(tx, id)) ?? ticket?.status) === 'completed'
  // A sale is told all the same: only the backend can say that the ticket was paid twice.
  if (isCompleted && !clientTxnId) return
  const now = nextWriteTime()
  const notes = [ticket?.notes, noteOf(paymentId)].filter(Boolean).join('\n')
  const total = amount !== undefined && { total_amount: amount }
  const completion = { completed_by: completedBy, completed_at: now, notes, ...total }
  const changes = { ...completion, status: 'completed', updated_at: now }
  const { items = null, loaded = null } = lines ?? {}
  const change = { items, loaded, paymentId: clientTxnId }
  await logTicketChange(tx, 'close', [id], { ticket: { id, ...changes }, ...change }, now)
  if (isCompleted) return
  if (ticket?.sync_status === 'pending') return void (await changeCopy(tx, id, changes))
  // Reads find it here: a ticket that this device does not know has no copy.
  await insertRows(tx, 'pending_ticket_completions', [{ id, ...completion }])
  await patchCachedTicket(tx, id, changes)
}

/** The same in a transaction of its own, and starts the push. Never waits for the backend. */
export async function completePaidTicket(paid: PaidTicket): Promise<void> {
  await writeTransaction((tx) => keepTicketCompletion(tx, paid))
  requestTicketSync()
}

/** The backend has given the payment its own number. A completion that was pushed meanwhile keeps this device's. */
export const renumberTicketPayment = (ticketId: string, localId: number, backendId: number) =>
  writeTransaction(async (tx) => {
    const [from, to] = [noteOf(localId), noteOf(backendId)]
    for (const table of ['pending_ticket_completions', outbox.tickets, readCache.tickets]) {
      await tx.run(`UPDATE ${table} SET notes = replace(notes, ?, ?) WHERE id = ? AND notes LIKE ?`, [
        ...[from, to, ticketId, `%${from}`],
      ])
    }
    await tx.run(
      `UPDATE pending_ticket_structure_ops SET payload = replace(payload, ?, ?)
       WHERE op_type = 'close' AND sync_status = 'pending' AND ticket_ids = ?`,
      [`${from}"`, `${to}"`, JSON.stringify([ticketId])],
    )
  })
