import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { Ticket, TicketListFilter, TicketRecord, TicketWithItems } from '@/types/ticket'

import {
  buildWhere,
  type LocalFilter,
  outbox,
  readDepartments,
  readLines,
  readMemberNames,
  readOr,
  type Where,
  whereId,
  withDepartments,
  withMemberNames,
} from './local-tables'
import { buildCachedTicketWhere, readCachedTickets } from './read-cache'
import { mergePendingTicketsWithCached, withLines } from './records'

async function readPending(tx: SqliteConnection, { where, params }: Where): Promise<Ticket[]> {
  const rows = await tx.all<TicketRecord>(
    `SELECT * FROM saved_orders WHERE sync_status = 'pending' AND ${where} ORDER BY created_at DESC`,
    params,
  )
  const noCustomer = { customer_name: null, customer_phone: null, customer_email: null }
  return (await withMemberNames(tx, rows)).map((ticket) => ({ ...ticket, ...noCustomer }))
}

async function readPendingWithLines(tx: SqliteConnection, where: Where): Promise<TicketWithItems[]> {
  const tickets = await readPending(tx, where)
  const ids = tickets.map(({ id }) => id)
  return withLines(tickets, await withDepartments(tx, await readLines(tx, outbox, ids)))
}

/** All tickets on this device: those in the outbox as they were changed here, the others from the read cache. */
export async function readDeviceTickets(tx: SqliteConnection, userId: string, filter: TicketListFilter) {
  const { where, params } = buildCachedTicketWhere(userId, filter)
  // Without all tickets of the outbox, not only those that match: one that was paid here is still open in the cache.
  const unchanged = `${where} AND id NOT IN (SELECT id FROM saved_orders WHERE sync_status = 'pending')`
  return mergePendingTicketsWithCached(
    await readPendingWithLines(tx, buildWhere({ ...filter, userId })),
    await readCachedTickets(tx, { where: unchanged, params }),
  )
}

/** Tickets that wait to be sent, without their lines. */
export const listPendingTickets = (filter: LocalFilter): Promise<Ticket[]> =>
  readOr([], (tx) => readPending(tx, buildWhere(filter)))

export const getOfflineTickets = (userId: string, filter: TicketListFilter = {}) =>
  listPendingTickets({ ...filter, userId })

export const getOfflineTicketsWithItems = (
  userId: string,
  filter: TicketListFilter = {},
  { includeCachedTickets = false } = {},
): Promise<TicketWithItems[]> =>
  readOr([], (tx) =>
    includeCachedTickets
      ? readDeviceTickets(tx, userId, filter)
      : readPendingWithLines(tx, buildWhere({ ...filter, userId })),
  )

export const getCachedTicketsWithItems = (userId: string, filter: TicketListFilter = {}) =>
  readOr([], (tx) => readCachedTickets(tx, buildCachedTicketWhere(userId, filter)))

export const getCachedTicketById = (id: string): Promise<TicketWithItems | null> =>
  readOr(null, async (tx) => (await readCachedTickets(tx, whereId(id)))[0] ?? null)

export const getOfflineTicketById = async (id: string): Promise<TicketWithItems | null> =>
  (await readOr([], (tx) => readPendingWithLines(tx, whereId(id))))[0] ?? getCachedTicketById(id)

type Ids = readonly (string | null | undefined)[]

export const getOfflineTeamMemberMap = (ids: Ids): ReturnType<typeof readMemberNames> =>
  readOr(new Map(), (tx) => readMemberNames(tx, ids))

export const getOfflineItemDepartmentMap = (itemIds: Ids): ReturnType<typeof readDepartments> =>
  readOr(new Map(), (tx) => readDepartments(tx, itemIds))
