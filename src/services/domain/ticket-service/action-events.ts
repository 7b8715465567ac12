import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

import type { TicketAction } from './action-policy'
import { outbox, readCache, readOr } from './local-tables'

// Actions on tickets that were allowed on this device. The ticket sync reports them to the backend.

interface ActionEvent {
  id: string
  idempotency_key: string
  ticket_id: string
  location_id: string
  action: TicketAction
  approved_by: string | null
  policy_version: number
}

async function readBillPrintCount(tx: SqliteConnection, ticketId: string): Promise<number> {
  const readIn = (table: string) =>
    tx.first<{ count: number | null }>(`SELECT bill_print_count AS count FROM ${table} WHERE id = ?`, [
      ticketId,
    ])
  return ((await readIn(outbox.tickets)) ?? (await readIn(readCache.tickets)))?.count ?? 0
}

export const getLocalBillPrintCount = (ticketId: string): Promise<number> =>
  readOr(0, (tx) => readBillPrintCount(tx, ticketId))

export async function hasUnsentBillPrint(ticketId: string): Promise<boolean> {
  const events = await executeSelectQuery(
    "SELECT 1 FROM ticket_action_events WHERE ticket_id = ? AND action = 'bill_print' AND sync_status = 'pending'",
    [ticketId],
  )
  return events.length > 0
}

/**
 * Saves the event and counts a bill print in one transaction, and only once for a key. `seenCount` are the bill prints
 * that the caller has seen, which may be more than this device has stored.
 */
export const recordActionEvent = (event: ActionEvent, seenCount: number) =>
  writeTransaction(async (tx) => {
    const count = Math.max(seenCount, await readBillPrintCount(tx, event.ticket_id))
    const earlier = await tx.first<{ id: string }>(
      'SELECT id FROM ticket_action_events WHERE idempotency_key = ?',
      [event.idempotency_key],
    )
    if (earlier) return { eventId: earlier.id, billPrintCount: count }

    const now = new Date().toISOString()
    await insertRows(tx, 'ticket_action_events', [
      {
        ...event,
        status: 'authorized',
        was_offline: 1,
        created_at: now,
        updated_at: now,
        sync_status: 'pending',
      },
    ])
    if (event.action !== 'bill_print') return { eventId: event.id, billPrintCount: count }

    for (const { tickets } of [outbox, readCache]) {
      await tx.run(
        `UPDATE ${tickets} SET bill_print_count = ?, first_bill_printed_at = coalesce(first_bill_printed_at, ?),
           last_bill_printed_at = ?, last_bill_printed_by = ? WHERE id = ?`,
        [count + 1, now, now, event.approved_by, event.ticket_id],
      )
    }
    return { eventId: event.id, billPrintCount: count + 1 }
  })

/** Changes nothing for an action that the backend allowed: only those allowed offline have a row here. */
export const recordActionOutcome = (
  eventId: string,
  status: 'succeeded' | 'failed',
  message: string | null,
) =>
  safeExecuteQuery(
    'UPDATE ticket_action_events SET status = ?, error_message = ?, updated_at = ? WHERE id = ?',
    [status, message, new Date().toISOString(), eventId],
  )
