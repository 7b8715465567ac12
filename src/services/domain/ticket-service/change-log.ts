import { insertRows } from '@/services/platform/database/rows'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketLineRow, TicketRecord, TicketSplitMove } from '@/types/ticket'
import { distinct } from '@/utils/distinct'

import type { toLineRecord } from './line-records'

// What was done to tickets on this device, in its order. Each change says what was loaded and what became of it, and the
// backend does it to the ticket as it is there by then: once, by the id of the change.

export interface TicketChanges {
  save: {
    ticket: Partial<TicketRecord> & { id: string; discount_in_total?: number }
    /** All lines, as they were and as they are. */
    loaded: readonly TicketLineRow[]
    items: readonly TicketLineRow[]
  }
  /** Paid, voided, or completed without a payment. */
  close: {
    ticket: Partial<TicketRecord> & { id: string }
    /** Null closes whatever is on the ticket. */
    loaded: readonly TicketLineRow[] | null
    items: readonly TicketLineRow[] | null
    /** `client_txn_id` of the sale. */
    paymentId?: string | null
  }
  merge: {
    targetId: string
    sourceId: string
    voidedBy: string | null
    /** Lines that are one with another here. Elsewhere they may have been noted, or moved, meanwhile. */
    joined: { line: string; into: string }[]
  }
  split: {
    ticketId: string
    newTicketId: string
    /** With the line as it was, and the id that its part has here. */
    moves: (TicketSplitMove & { new_id: string; line: ReturnType<typeof toLineRecord> })[]
    newTicketName: string | null
    createdBy: string | null
  }
}

export type TicketChangeType = keyof TicketChanges

/** Call it in the transaction of the change. */
export const logTicketChange = <Type extends TicketChangeType>(
  tx: SqliteConnection,
  op_type: Type,
  ticketIds: readonly string[],
  change: TicketChanges[Type],
  now: string,
  id: string = randomUUID(),
) =>
  insertRows(tx, 'pending_ticket_structure_ops', [
    {
      id,
      op_type,
      created_at: now,
      updated_at: now,
      payload: JSON.stringify(change),
      ticket_ids: JSON.stringify(distinct(ticketIds)),
    },
  ])

/** Changes that somebody waits for. The push leaves them to whoever sends them, who is told why one is refused. */
export const changesBeingSent = new Set<string>()

/** Whether the backend has yet to hear of something that was done to the ticket here. */
export const hasWaitingChange = async (tx: SqliteConnection, ticketId: string): Promise<boolean> =>
  (await tx.first(
    `SELECT 1 FROM pending_ticket_structure_ops
     WHERE sync_status = 'pending' AND EXISTS (SELECT 1 FROM json_each(ticket_ids) WHERE value = ?)`,
    [ticketId],
  )) !== null

// A ticket's own fields

const fieldsOfTicket = [
  ...[
    'location_id',
    'customer_id',
    'table_id',
    'status',
    'ticket_name',
    'ticket_code',
    'notes',
    'ticket_source',
  ],
  ...[
    'total_amount',
    'discount_amount',
    'assigned_to',
    'created_by',
    'completed_by',
    'completed_at',
    'voided_at',
  ],
  ...['voided_by', 'void_reason_code', 'void_reason_note', 'action_authorization_id', 'created_at'],
] as (keyof TicketRecord)[]

/** Those in which the ticket differs from what was loaded; all of a new one. Bill prints are counted by themselves. */
export const changedFieldsOf = (
  loaded: Partial<TicketRecord> | null | undefined,
  now: Partial<TicketRecord>,
): Partial<TicketRecord> =>
  Object.fromEntries(
    fieldsOfTicket
      .filter(
        (field) => now[field] !== undefined && (!loaded || (now[field] ?? null) !== (loaded[field] ?? null)),
      )
      .map((field) => [field, now[field]]),
  )
