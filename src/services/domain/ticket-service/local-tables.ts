import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { itemDepartmentId } from '@/services/platform/database/item-department'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketLineRow, TicketListFilter, TicketRecord } from '@/types/ticket'
import { distinct } from '@/utils/distinct'

import { statusesOf } from './records'

// What the outbox and the read cache have in common

/** Takes a list as one value, so that the statement is the same for any length. */
export const inList = 'IN (SELECT value FROM json_each(?))'

export const outbox = { tickets: 'saved_orders', lines: 'saved_order_items' } as const
export const readCache = { tickets: 'cached_saved_orders', lines: 'cached_saved_order_items' } as const
type TicketTables = typeof outbox | typeof readCache

export const readLines = (tx: SqliteConnection, { lines }: TicketTables, ticketIds: readonly string[]) =>
  tx.all<TicketLineRow>(`SELECT * FROM ${lines} WHERE saved_order_id ${inList} ORDER BY rowid`, [ticketIds])

export async function deleteTickets(tx: SqliteConnection, tables: TicketTables, ids: readonly string[]) {
  await tx.run(`DELETE FROM ${tables.lines} WHERE saved_order_id ${inList}`, [ids])
  await tx.run(`DELETE FROM ${tables.tickets} WHERE id ${inList}`, [ids])
}

/** Waits for running writes, so that it never sees a ticket without its lines. Returns `nothing` on a failure. */
export const readOr = <Answer>(nothing: Answer, read: (tx: SqliteConnection) => Promise<Answer>) =>
  writeTransaction(read).catch((error) => {
    console.error('[TicketService] The tickets on this device cannot be read:', error)
    return nothing
  })

// Filters

/** SQLite compares times as text, and the backend writes them in another format than the device. */
export const toDeviceTime = (time: string): string => new Date(time).toISOString()

export interface Where {
  where: string
  params: unknown[]
}

export const whereId = (id: string): Where => ({ where: 'id = ?', params: [id] })

export interface LocalFilter extends TicketListFilter {
  userId?: string | null
  /** Assigned to this member, or created by them and assigned to nobody. */
  memberId?: string
}

export function buildWhere(filter: LocalFilter, searched = ['ticket_name', 'notes']): Where {
  const { status, dateFrom, dateTo } = filter
  const text = filter.searchQuery?.trim()
  const conditions = Object.entries({
    'user_id = ?': filter.userId,
    'location_id = ?': filter.locationId || getCurrentLocationId(),
    [`status ${inList}`]: status && statusesOf(status),
    'assigned_to = ?': filter.assignedTo,
    'created_by = ?': filter.createdBy,
    'COALESCE(assigned_to, created_by) = ?': filter.memberId,
    'created_at >= ?': dateFrom && toDeviceTime(dateFrom),
    'created_at <= ?': dateTo && toDeviceTime(dateTo),
  }).filter(([, value]) => value)
  const search = text ? [`(${searched.map((column) => `${column} LIKE ?`).join(' OR ')})`] : []
  return {
    where: [...conditions.map(([condition]) => condition), ...search].join(' AND ') || 'true',
    params: [...conditions.map(([, value]) => value), ...(text ? searched.map(() => `%${text}%`) : [])],
  }
}

// Names

export async function readMemberNames(tx: SqliteConnection, ids: readonly (string | null | undefined)[]) {
  const members = await tx.all<{ id: string; preferred_name: string | null; last_name: string | null }>(
    `SELECT id, preferred_name, last_name FROM offline_team_members WHERE id ${inList}`,
    [distinct(ids)],
  )
  return new Map(
    members.map((one) => [one.id, [one.preferred_name, one.last_name].filter(Boolean).join(' ')]),
  )
}

const memberColumns = ['created_by', 'assigned_to', 'completed_by', 'voided_by'] as const
type MemberColumn = (typeof memberColumns)[number]

/** Adds a name for each member column that the rows have. */
export async function withMemberNames<Row extends Partial<Pick<TicketRecord, MemberColumn>>>(
  tx: SqliteConnection,
  rows: readonly Row[],
) {
  const ids = rows.flatMap((row) => memberColumns.map((column) => row[column]))
  const names = await readMemberNames(tx, ids)
  return rows.map((row) => {
    const present = memberColumns.filter((column) => column in row)
    const named = present.map((column) => [`${column}_name`, names.get(row[column] ?? '') || null])
    return { ...row, ...(Object.fromEntries(named) as Record<`${MemberColumn}_name`, string | null>) }
  })
}

export async function readDepartments(tx: SqliteConnection, itemIds: readonly (string | null | undefined)[]) {
  const items = await tx.all<{ id: string; departmentId: string | null; departmentName: string | null }>(
    `SELECT item.id, department.id AS departmentId, department.name AS departmentName
     FROM pos_items item LEFT JOIN pos_departments department ON department.id = ${itemDepartmentId}
     WHERE item.id ${inList}`,
    [distinct(itemIds)],
  )
  return new Map(items.map(({ id, ...department }) => [id, department]))
}

/** A line that has no department of its own shows that of its item. */
export async function withDepartments(tx: SqliteConnection, lines: readonly TicketLineRow[]) {
  const itemIds = lines.map((line) => line.item_id)
  const departments = await readDepartments(tx, itemIds)
  return lines.map((line) => ({ ...line, ...departments.get(line.item_id ?? '') }))
}
