import { insertRows } from '@/services/platform/database/rows'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketLineRow, TicketRecord, TicketSplitMove } from '@/types/ticket'
import { distinct } from '@/utils/distinct'

import type { toLineRecord } from './line-records'

// Changes of tickets on this device, in order. Each has the lines as they were loaded and as they are after the change.
// The backend applies the difference to the ticket as it is there by then, and only once for an id.

export interface TicketChanges {
  save: {
    ticket: Partial<TicketRecord> & { id: string; discount_in_total?: number }
    /** All lines: `loaded` before the change, `items` after it. */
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
    /** Lines that were added to an equal line here. Another register may have changed or moved them since. */
    joined: { line: string; into: string }[]
  }
  split: {
    ticketId: string
    newTicketId: string
    /** `line` is the line before the split, `new_id` the id of the part that moves. */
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

/** Changes that somebody waits for. The ticket sync skips them: whoever sends them learns of a refusal. */
export const changesBeingSent = new Set<string>()

/** Whether a change of the ticket waits to be sent. */
export const hasWaitingChange = async (tx: SqliteConnection, ticketId: string): Promise<boolean> =>
  (await tx.first(
    `SELECT 1 FROM pending_ticket_structure_ops
     WHERE sync_status = 'pending' AND EXISTS (SELECT 1 FROM json_each(ticket_ids) WHERE value = ?)`,
    [ticketId],
  )) !== null

// A ticket's own fields

const fieldsOfTicket = [
  'location_id',
  'customer_id',
  'table_id',
  'status',
  'ticket_name',
  'ticket_code',
  'notes',
  'ticket_source',
  'total_amount',
  'discount_amount',
  'assigned_to',
  'created_by',
  'completed_by',
  'completed_at',
  'voided_at',
  'voided_by',
  'void_reason_code',
  'void_reason_note',
  'action_authorization_id',
  'created_at',
] as (keyof TicketRecord)[]

/** The fields that differ from the loaded ticket; all fields of a new one. Bill prints are counted on their own. */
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
