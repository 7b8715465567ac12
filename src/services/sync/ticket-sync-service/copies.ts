import { safeExecuteQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { SyncStatus } from '@/types/sync'
import { parseJsonList } from '@/utils/json'

type Tables = Database['public']['Tables']

/** Rows as this device keeps them: flags as 0 and 1, `modifiers` as JSON text. */
type LocalTicket = Tables['saved_orders']['Row'] & { sync_status?: SyncStatus }
type LocalLine = Omit<Tables['saved_order_items']['Row'], 'line_no'>

/** A ticket that was made or changed on this device, with all its lines. */
export interface TicketCopy {
  ticket: LocalTicket | null
  items: LocalLine[]
}

async function readCopy(tx: SqliteConnection, id: string): Promise<TicketCopy> {
  return {
    ticket: await tx.first<LocalTicket>('SELECT * FROM saved_orders WHERE id = ?', [id]),
    items: await tx.all<LocalLine>(
      'SELECT * FROM saved_order_items WHERE saved_order_id = ? ORDER BY rowid',
      [id],
    ),
  }
}

/** In its turn among the writes, so that it never sees half of one. */
export const readTicketCopy = (id: string) => writeTransaction((tx) => readCopy(tx, id))

// What the backend is sent

export const toLineRecord = (line: LocalLine, ticket: LocalTicket | null) => ({
  id: line.id,
  saved_order_id: line.saved_order_id,
  item_id: line.item_id,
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
export async function saveTicket(ticket: LocalTicket, items: readonly LocalLine[]): Promise<void> {
  const { sync_status: _, ...record } = ticket
  const { error } = await supabase.rpc('save_ticket_with_items', {
    p_ticket: record,
    p_items: items.map((line) => toLineRecord(line, ticket)),
  })
  if (error) throw error
}

// What becomes of the copy

type Settle = (tx: SqliteConnection, ids: readonly string[]) => Promise<void>

async function runFor(tx: SqliteConnection, ids: readonly string[], statements: readonly string[]) {
  for (const sql of statements) await tx.run(sql, [JSON.stringify(ids)])
}

export const dropCopies: Settle = (tx, ids) =>
  runFor(tx, ids, [
    'DELETE FROM saved_order_items WHERE saved_order_id IN (SELECT value FROM json_each(?))',
    'DELETE FROM saved_orders WHERE id IN (SELECT value FROM json_each(?))',
  ])

/** The backend's ticket stands. The copy is kept, but no longer sent or shown in its place. */
export const shelveCopies: Settle = (tx, ids) =>
  runFor(tx, ids, [
    `UPDATE saved_order_items SET sync_status = 'conflict'
     WHERE saved_order_id IN (SELECT value FROM json_each(?))`,
    "UPDATE saved_orders SET sync_status = 'conflict' WHERE id IN (SELECT value FROM json_each(?))",
  ])

/** False, with nothing done, when somebody has worked on the ticket since the copy was read. */
export const settleCopy = (copy: TicketCopy, id: string, settle: Settle): Promise<boolean> =>
  writeTransaction(async (tx) => {
    if (JSON.stringify(await readCopy(tx, id)) !== JSON.stringify(copy)) return false
    await settle(tx, [id])
    return true
  })

/** Makes the next read of these tickets ask the backend. */
export async function clearCachedTickets(ticketIds: readonly string[]): Promise<void> {
  const ids = JSON.stringify(ticketIds)
  await safeExecuteQuery(
    'DELETE FROM cached_saved_order_items WHERE saved_order_id IN (SELECT value FROM json_each(?))',
    [ids],
  )
  await safeExecuteQuery('DELETE FROM cached_saved_orders WHERE id IN (SELECT value FROM json_each(?))', [
    ids,
  ])
}
