import { backendNow } from '@/services/platform/backend-clock'
import { insertRows, updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { appEvents } from '@/services/platform/events'
import type { TicketBundle, TicketLineRow, TicketListFilter, TicketRecord } from '@/types/ticket'

import { changedFieldsOf, hasWaitingChange, logTicketChange, type TicketChanges } from './change-log'
import { buildWhere, deleteTickets, inList, outbox, readLines, readOr } from './local-tables'
import { findCachedBundle } from './read-cache'
import { lineNamesOf, serializeModifiers } from './records'

// The outbox has a copy of each ticket that was made or changed on this device, with all its lines. The changes
// themselves are in the change log, from which they are sent to the backend.

export const requestTicketSync = (delayMs = 0): void => appEvents.emit('ticket_sync_requested', { delayMs })

let lastWriteAt = 0

/** Never the same twice, so that a later change always has a later time. */
export function nextWriteTime(): string {
  const now = backendNow().getTime()
  lastWriteAt = now <= lastWriteAt && lastWriteAt - now < 1000 ? lastWriteAt + 1 : now
  return new Date(lastWriteAt).toISOString()
}

/** The ticket in the outbox, whether it waits to be sent or was set aside (`shelveCopies`). */
export const readCopy = async (tx: SqliteConnection, id: string) => ({
  ticket: await tx.first<TicketBundle['ticket']>('SELECT * FROM saved_orders WHERE id = ?', [id]),
  items: await readLines(tx, outbox, [id]),
})

export async function findPendingCopy(tx: SqliteConnection, id: string): Promise<TicketBundle | null> {
  const { ticket, items } = await readCopy(tx, id)
  return ticket?.sync_status === 'pending' ? { ticket, items } : null
}

/**
 * The ticket as it is on this device: as it was changed here, else from the read cache. Copies that were set aside do
 * not count.
 */
export const findDeviceCopy = async (tx: SqliteConnection, id: string): Promise<TicketBundle | null> =>
  (await findPendingCopy(tx, id)) ?? findCachedBundle(tx, id)

export async function replaceLines(tx: SqliteConnection, ticketId: string, lines: readonly TicketLineRow[]) {
  const rows = lines.map((line) => ({
    ...line,
    ...lineNamesOf(line),
    saved_order_id: ticketId,
    // In existing databases the column is NOT NULL.
    item_id: line.item_id ?? '',
    modifiers: serializeModifiers(line.modifiers),
    sync_status: 'pending',
  }))
  const ids = rows.map(({ id }) => id)
  await tx.run(`DELETE FROM saved_order_items WHERE saved_order_id = ? OR id ${inList}`, [ticketId, ids])
  await insertRows(tx, outbox.lines, rows)
}

/** Log the change too, in the same transaction. */
export async function writeCopy(tx: SqliteConnection, { ticket, items }: TicketBundle): Promise<void> {
  await tx.run('DELETE FROM saved_orders WHERE id = ?', [ticket.id])
  await insertRows(tx, outbox.tickets, [{ ...ticket, sync_status: 'pending' }])
  await replaceLines(tx, ticket.id, items)
}

/** Writes the changed ticket to the outbox, and logs the change for the backend. */
export async function keepChange(
  tx: SqliteConnection,
  before: TicketBundle | null,
  after: TicketBundle,
  { id, ...change }: Partial<TicketChanges['save']> & { id?: string } = {},
): Promise<void> {
  await writeCopy(tx, after)
  const ticket = { id: after.ticket.id, ...changedFieldsOf(before?.ticket, after.ticket) }
  const lines = { loaded: before?.items ?? [], items: after.items }
  const time = after.ticket.updated_at
  await logTicketChange(tx, 'save', [ticket.id], { ticket, ...lines, ...change }, time, id)
}

/** Call it when the backend has answered. The ticket's copy stays only while another change of it waits to be sent. */
export async function endChange(tx: SqliteConnection, changeId: string, ticketIds: readonly string[]) {
  await tx.run('DELETE FROM pending_ticket_structure_ops WHERE id = ?', [changeId])
  for (const id of ticketIds) if (!(await hasWaitingChange(tx, id))) await deleteTickets(tx, outbox, [id])
}

/** The ticket's pending copy, made from the read cache when there is none yet. */
export async function openCopy(tx: SqliteConnection, id: string): Promise<TicketBundle | null> {
  const copy = await findDeviceCopy(tx, id)
  if (!copy || copy.ticket.sync_status === 'pending') return copy
  await writeCopy(tx, copy)
  return findPendingCopy(tx, id)
}

/** Changes the ticket's own fields in its copy, without logging that for the backend. */
export const changeCopy = (tx: SqliteConnection, id: string, changes: Partial<TicketRecord>) =>
  updateRow(tx, outbox.tickets, id, { ...changes, sync_status: 'pending' })

export const loadLocalTicketBundle = (id: string) => writeTransaction((tx) => openCopy(tx, id))

export const promoteCachedTicketToPending = async (id: string): Promise<boolean> =>
  (await loadLocalTicketBundle(id)) !== null

export const deleteLocalTicket = (id: string) => writeTransaction((tx) => deleteTickets(tx, outbox, [id]))

// What waits

/** The ticket's status while it waits to be sent, from a payment or from the ticket's copy. */
export async function findPendingStatus(tx: SqliteConnection, id: string): Promise<string | null> {
  const row = await tx.first<{ status: string }>(
    `SELECT 'completed' AS status FROM pending_ticket_completions WHERE id = ?
     UNION ALL SELECT status FROM saved_orders WHERE id = ? AND sync_status = 'pending'`,
    [id, id],
  )
  return row?.status ?? null
}

export const hasPendingLocalTicket = async (id: string): Promise<boolean> =>
  (await readOr(null, (tx) => findPendingStatus(tx, id))) !== null

export const isLocalPendingCompleted = async (id: string): Promise<boolean> =>
  (await readOr(null, (tx) => findPendingStatus(tx, id))) === 'completed'

/** Tickets that were closed here, and that the backend still lists as open. */
export async function getPendingTerminalTicketIds(userId: string, filter: TicketListFilter = {}) {
  const { where, params } = buildWhere({ ...filter, userId, status: undefined, searchQuery: null })
  const rows = await readOr([], (tx) =>
    tx.all<{ id: string }>(
      `SELECT id FROM saved_orders
       WHERE sync_status = 'pending' AND status IN ('completed', 'void', 'voided') AND ${where}
       UNION SELECT id FROM pending_ticket_completions`,
      params,
    ),
  )
  return new Set(rows.map(({ id }) => id))
}

export const getLocalTicketOrigin = (id: string) =>
  readOr<'pending' | 'cached' | 'missing'>('missing', async (tx) => {
    if ((await readCopy(tx, id)).ticket) return 'pending'
    return (await findCachedBundle(tx, id)) ? 'cached' : 'missing'
  })
