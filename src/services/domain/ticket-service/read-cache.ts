import { insertRows, updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type {
  Ticket,
  TicketBundle,
  TicketCacheScope,
  TicketLineInput,
  TicketLineRow,
  TicketListFilter,
  TicketRecord,
  TicketWithItems,
} from '@/types/ticket'

import {
  buildWhere,
  deleteTickets,
  inList,
  readCache,
  readLines,
  toDeviceTime,
  type Where,
  whereId,
  withDepartments,
  withMemberNames,
} from './local-tables'
import { billColumnsOf, serializeModifiers, toTicketLine, withLines } from './records'

// The backend's tickets as they were last read

export const buildCachedTicketWhere = (userId: string, filter: TicketListFilter = {}): Where =>
  buildWhere({ ...filter, userId }, ['ticket_name', 'notes', 'customer_name', 'created_by_name'])

export const mapCachedTicketsWithItems = (tickets: readonly Ticket[], lines: readonly TicketLineRow[]) =>
  withLines(tickets, lines)

const readRows = (tx: SqliteConnection, { where, params }: Where) =>
  tx.all<Ticket>(`SELECT * FROM cached_saved_orders WHERE ${where} ORDER BY created_at DESC`, params)

export async function readCachedTickets(tx: SqliteConnection, where: Where): Promise<TicketWithItems[]> {
  const tickets = await readRows(tx, where)
  const ids = tickets.map(({ id }) => id)
  return mapCachedTicketsWithItems(tickets, await readLines(tx, readCache, ids))
}

export async function findCachedBundle(tx: SqliteConnection, id: string) {
  const [ticket] = await readRows(tx, whereId(id))
  return ticket ? { ticket, items: await readLines(tx, readCache, [id]) } : null
}

// Writing

type Fetched = Partial<Ticket> & Pick<Ticket, 'id' | 'user_id'> & { items: readonly TicketLineInput[] }

const toTicketRow = ({ items: _, ...ticket }: Fetched, cached_at: string) => ({
  ...ticket,
  ...billColumnsOf(ticket),
  total_amount: ticket.total_amount || 0,
  action_authorization_id: null,
  created_at: toDeviceTime(ticket.created_at || cached_at),
  updated_at: ticket.updated_at || cached_at,
  cached_at,
})

function toLineRow(input: TicketLineInput, ticket: Fetched, cached_at: string) {
  const { departmentId, departmentName, ...line } = toTicketLine({ ...input, id: input.id || randomUUID() })
  return {
    ...line,
    saved_order_id: ticket.id,
    modifiers: serializeModifiers(input.modifiers),
    department_id: departmentId,
    department_name: departmentName,
    location_id: ticket.location_id ?? null,
    created_at: ticket.created_at || cached_at,
    updated_at: ticket.updated_at || cached_at,
    cached_at,
  }
}

async function writeTickets(tx: SqliteConnection, tickets: readonly Fetched[], time: string) {
  const ids = tickets.map(({ id }) => id)
  const rows = tickets.map((ticket) => toTicketRow(ticket, time))
  const lines = tickets.flatMap((ticket) => ticket.items.map((line) => toLineRow(line, ticket, time)))
  await deleteTickets(tx, readCache, ids)
  // Merged lines keep their ids: remove them from the ticket that they were on.
  await tx.run(`DELETE FROM cached_saved_order_items WHERE id ${inList}`, [lines.map(({ id }) => id)])
  await insertRows(tx, readCache.tickets, rows)
  await insertRows(tx, readCache.lines, lines)
  // On the backend, a ticket that was paid here stays open until the payment is sent.
  await tx.run(
    `UPDATE cached_saved_orders
     SET status = 'completed', completed_by = paid.completed_by, completed_at = paid.completed_at, notes = paid.notes,
       total_amount = COALESCE(paid.total_amount, cached_saved_orders.total_amount)
     FROM pending_ticket_completions paid WHERE paid.id = cached_saved_orders.id AND status <> 'completed'`,
  )
}

async function prune(tx: SqliteConnection, scope: TicketCacheScope, remainingIds: readonly string[]) {
  if (!scope.userId) return
  const { where, params } = buildCachedTicketWhere(scope.userId, scope)
  const gone = await readRows(tx, {
    where: `${where} AND id NOT ${inList}`,
    params: [...params, remainingIds],
  })
  const goneIds = gone.map(({ id }) => id)
  await deleteTickets(tx, readCache, goneIds)
}

export const pruneCachedTicketsForScope = (scope: TicketCacheScope, remainingIds: readonly string[]) =>
  writeTransaction((tx) => prune(tx, scope, remainingIds))

/**
 * Replaces the cached tickets of the scope. What this device has saved since `askedAt` stays: a slow answer must not
 * bring back a ticket that was paid meanwhile, nor take away one that was saved.
 */
export const cacheTicketsWithItems = (
  tickets: readonly Fetched[],
  scope: TicketCacheScope = {},
  askedAt = new Date().toISOString(),
): Promise<void> =>
  writeTransaction(async (tx) => {
    // Rows with a time in the future were written before the clock was set back: they are not newer.
    const params = [askedAt, new Date().toISOString()]
    const where = `cached_at > ? AND cached_at <= ?`
    const newer = await readRows(tx, { where, params })
    const newerIds = new Set(newer.map(({ id }) => id))
    await prune(tx, scope, [...newerIds, ...tickets.map(({ id }) => id)])
    const current = tickets.filter(({ id }) => !newerIds.has(id))
    await writeTickets(tx, current, askedAt)
  })

/** The names of the lines' items on this device, also for lines that another register has ordered. */
async function readLineNames(tx: SqliteConnection, bundles: readonly TicketBundle[]) {
  const lines = bundles.flatMap(({ items }) => items)
  return [
    ...(await tx.all<TicketLineRow>(
      `SELECT item_id, variation_id, item_name, variation_name FROM saved_order_items WHERE item_id ${inList}`,
      [lines.map(({ item_id }) => item_id)],
    )),
    ...(await tx.all<TicketLineRow>(
      `SELECT item.id AS item_id, variation.id AS variation_id, item.name AS item_name, variation.name AS variation_name
       FROM pos_variations variation JOIN pos_items item ON item.id = variation.item_id WHERE variation.id ${inList}`,
      [lines.map(({ variation_id }) => variation_id)],
    )),
  ]
}

// The cache is updated after each write that the backend accepts: the network may end before a list is read again.

/** Tickets as the backend has just answered them. It leaves out most names: those come from this device. */
export async function cacheBundles(tx: SqliteConnection, bundles: readonly TicketBundle[]): Promise<void> {
  const ids = bundles.map(({ ticket }) => ticket.id)
  const before = await readCachedTickets(tx, { where: `id ${inList}`, params: [ids] })
  const namedLines = [...before.flatMap(({ items }) => items), ...(await readLineNames(tx, bundles))]
  const tickets: Fetched[] = []
  for (const { ticket, items } of bundles) {
    const [named] = await withMemberNames(tx, [ticket])
    const { customer_name, customer_phone, customer_email } =
      before.find(({ customer_id }) => customer_id === ticket.customer_id) ?? {}
    const lines = (await withDepartments(tx, items)).map((line) => ({
      ...namedLines.find((one) => one.item_id === line.item_id && one.variation_id === line.variation_id),
      ...line,
    }))
    tickets.push({ ...ticket, ...named, customer_name, customer_phone, customer_email, items: lines })
  }
  await writeTickets(tx, tickets, new Date().toISOString())
}

export async function patchCachedTicket(tx: SqliteConnection, id: string, changes: Partial<TicketRecord>) {
  const [named] = await withMemberNames(tx, [changes])
  await updateRow(tx, readCache.tickets, id, { ...named, cached_at: new Date().toISOString() })
}

/** For writes on this device after the backend has accepted a change. A failure is only logged: the change is made. */
export const noteAccepted = (write: (tx: SqliteConnection) => Promise<unknown>): Promise<unknown> =>
  writeTransaction(write).catch((error) =>
    console.warn('[TicketService] An accepted change could not be noted on this device:', error),
  )
