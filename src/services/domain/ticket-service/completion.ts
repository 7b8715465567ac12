import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketLineRow } from '@/types/ticket'

import { logTicketChange } from './change-log'
import { changeCopy, findDeviceCopy, findPendingStatus, nextWriteTime, requestTicketSync } from './outbox'
import { outbox, readCache } from './local-tables'
import { patchCachedTicket } from './read-cache'

export interface PaidTicket {
  ticketId: string
  /** Named in the ticket's notes. */
  paymentId: string | number
  /** Null when nobody is clocked in. */
  completedBy: string | null
  /** The amount paid. It becomes the ticket's total, which lacks the additive taxes after a merge or split. */
  amount?: number
  /** `client_txn_id` of the sale, by which the backend notices a ticket that is paid twice. */
  clientTxnId?: string | null
  /** The lines that were paid. All of the ticket's when left out. */
  lines?: PaidLines
}

/** `items` are the lines of the sale, `loaded` those of the ticket when it was loaded into the cart. */
export interface PaidLines {
  items: readonly TicketLineRow[]
  loaded: readonly TicketLineRow[]
}

/** A paid ticket that waits to be sent, and that has no other change on this device. */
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
 * Closes a paid ticket on this device, in the transaction of its sale. Works offline, and for a ticket that is not on
 * this device. Call `requestTicketSync` after the transaction.
 */
export async function storeTicketCompletion(
  tx: SqliteConnection,
  { ticketId: id, paymentId, completedBy, amount, clientTxnId, lines }: PaidTicket,
): Promise<void> {
  const ticket = (await findDeviceCopy(tx, id))?.ticket
  const isCompleted = ((await findPendingStatus(tx, id)) ?? ticket?.status) === 'completed'
  // Log the sale even if the ticket is completed: only the backend can say that it was paid twice.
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
  // The ticket has no copy in the outbox to change: reads find its completion here.
  await insertRows(tx, 'pending_ticket_completions', [{ id, ...completion }])
  await patchCachedTicket(tx, id, changes)
}

/** The same in its own transaction. Starts the ticket sync, and does not wait for it. */
export async function completePaidTicket(paid: PaidTicket): Promise<void> {
  await writeTransaction((tx) => storeTicketCompletion(tx, paid))
  requestTicketSync()
}

/** Puts the backend's number of the payment in place of this device's, unless the completion was sent before. */
export const renumberTicketPayment = (ticketId: string, localId: number, backendId: number) =>
  writeTransaction(async (tx) => {
    const [from, to] = [noteOf(localId), noteOf(backendId)]
    for (const table of ['pending_ticket_completions', outbox.tickets, readCache.tickets]) {
      await tx.run(`UPDATE ${table} SET notes = replace(notes, ?, ?) WHERE id = ? AND notes LIKE ?`, [
        from,
        to,
        ticketId,
        `%${from}`,
      ])
    }
    await tx.run(
      `UPDATE pending_ticket_structure_ops SET payload = replace(payload, ?, ?)
       WHERE op_type = 'close' AND sync_status = 'pending' AND ticket_ids = ?`,
      [`${from}"`, `${to}"`, JSON.stringify([ticketId])],
    )
  })
