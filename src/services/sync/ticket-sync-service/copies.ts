import { readCopy } from '@/services/domain/ticket-service/copies'
import { deleteTickets, inList, outbox, readCache } from '@/services/domain/ticket-service/local-tables'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { supabase } from '@/services/platform/supabase'
import { toLineRecord } from '@/services/domain/ticket-service/line-records'
import type { TicketBundle, TicketLineRow } from '@/types/ticket'

type LocalTicket = TicketBundle['ticket']

/** A ticket that was made or changed on this device, with all its lines. */
export type TicketCopy = Awaited<ReturnType<typeof readCopy>>

/** In its turn among the writes, so that it never sees half of one. */
export const readTicketCopy = (id: string) => writeTransaction((tx) => readCopy(tx, id))

// What the backend is sent

/** Stores the whole ticket with exactly these lines. */
export async function saveTicket(ticket: LocalTicket, items: readonly TicketLineRow[]): Promise<void> {
  const { sync_status: _, is_logged: _isLogged, ...record } = ticket as LocalTicket & { is_logged?: number }
  const { error } = await supabase.rpc('save_ticket_with_items', {
    p_ticket: record,
    p_items: items.map((line) => toLineRecord(line, ticket)),
  })
  if (error) throw error
}

// What becomes of the copy

type Settle = (tx: SqliteConnection, ids: readonly string[]) => Promise<void>

export const dropCopies: Settle = (tx, ids) => deleteTickets(tx, outbox, ids)

/**
 * The backend's ticket stands. The copy is kept, but no longer sent or shown in its place; nor is the cached ticket,
 * which has turned out to be old.
 */
export const shelveCopies: Settle = async (tx, ids) => {
  await tx.run(`UPDATE saved_order_items SET sync_status = 'conflict' WHERE saved_order_id ${inList}`, [ids])
  await tx.run(`UPDATE saved_orders SET sync_status = 'conflict' WHERE id ${inList}`, [ids])
  await deleteTickets(tx, readCache, ids)
}

/** False, with nothing done, when somebody has worked on the ticket since the copy was read. */
export const settleCopy = (copy: TicketCopy, id: string, settle: Settle): Promise<boolean> =>
  writeTransaction(async (tx) => {
    if (JSON.stringify(await readCopy(tx, id)) !== JSON.stringify(copy)) return false
    await settle(tx, [id])
    return true
  })
