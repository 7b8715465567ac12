import { readCopy } from '@/services/domain/ticket-service/copies'
import { deleteTickets, inList, outbox, readCache } from '@/services/domain/ticket-service/local-tables'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { supabase } from '@/services/platform/supabase'
import type { TicketBundle, TicketLineRow } from '@/types/ticket'
import { parseJsonList } from '@/utils/json'

type LocalTicket = TicketBundle['ticket']

/** A ticket that was made or changed on this device, with all its lines. */
export type TicketCopy = Awaited<ReturnType<typeof readCopy>>

/** In its turn among the writes, so that it never sees half of one. */
export const readTicketCopy = (id: string) => writeTransaction((tx) => readCopy(tx, id))

/** Throws when the backend does not answer: no answer must not pass for "gone". */
export async function findRemoteTicket(id: string) {
  const { data, error } = await supabase
    .from('saved_orders')
    .select('status, void_reason_code, void_reason_note')
    .eq('id', id)
    .maybeSingle()
  if (error) throw error
  return data
}

// What the backend is sent

export const toLineRecord = (line: TicketLineRow, ticket: LocalTicket | null) => ({
  id: line.id,
  saved_order_id: line.saved_order_id,
  item_id: line.item_id || null,
  variation_id: line.variation_id,
  quantity: line.quantity,
  price_per_unit: line.price_per_unit,
  total_price: line.total_price,
  status: line.status || 'pending',
  note: line.note || null,
  modifiers: parseJsonList(line.modifiers) as string[],
  is_new: Boolean(line.is_new),
  location_id: line.location_id || ticket?.location_id || null,
  created_at: line.created_at || ticket?.created_at,
  updated_at: line.updated_at || ticket?.updated_at,
})

/** Stores the whole ticket with exactly these lines. */
export async function saveTicket(ticket: LocalTicket, items: readonly TicketLineRow[]): Promise<void> {
  const { sync_status: _, ...record } = ticket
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
