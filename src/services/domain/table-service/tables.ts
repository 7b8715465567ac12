import { requireUserId } from '@/services/domain/shared/backend-reads'
import { changeRecord } from '@/services/domain/shared/change-record'
import { fetchTicketsCacheFirst } from '@/services/domain/ticket-service/lists'
import { randomUUID } from '@/services/platform/device/random'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { ManualTableStatus, Table, TableInput, TableWithStatus } from '@/types/table'
import type { TicketWithItems } from '@/types/ticket'
import type { Edit } from '@/utils/changes'
import { withTimeLimit } from '@/utils/time'

import { changeCopies, findNewRowScope, cacheWritten, listRecords, stamped } from './records'

export const getTables = (
  includeInactive = false,
  floorId?: string | null,
  locationId?: string | null,
): Promise<Table[]> => listRecords('tables', { includeInactive, floorId, locationId })

/** A waiter waits for an order at most 8 seconds. The rest is for its save. */
const LOOK_MS = 1000

/** With this device's waiting changes. Somebody is waiting too: without an answer in time, from this device alone. */
export async function listTicketsAtTable(tableId: string): Promise<TicketWithItems[]> {
  const userId = await requireUserId()
  const list = (isOnline: boolean) => fetchTicketsCacheFirst(userId, { status: 'active' }, isOnline)
  const tickets = await withTimeLimit(list(await mayDeviceBeOnline()), LOOK_MS, () => null)
  return (tickets ?? (await list(false))).filter(({ table_id }) => table_id === tableId)
}

/** The active tables. One with an open ticket, as far as this device knows, is "occupied", whatever was set by hand. */
export async function getTablesWithStatus(
  locationId?: string | null,
  isOnline?: boolean,
): Promise<TableWithStatus[]> {
  const userId = await requireUserId()
  const tables = await listRecords('tables', { includeInactive: false, locationId, isOnline })
  if (tables.length === 0) return []
  const tickets = await fetchTicketsCacheFirst(userId, { status: 'active', locationId }, false)
  return tables.map((table) => {
    const openTickets = tickets.filter(({ table_id }) => table_id === table.id)
    const isOccupied = openTickets.length > 0
    return {
      ...table,
      status: isOccupied ? 'occupied' : table.status,
      openTicketId: openTickets[0]?.id ?? null,
      openTicketName: openTickets.flatMap(({ ticket_name }) => ticket_name || []).join(', ') || null,
      openTicketTotal: isOccupied ? openTickets.reduce((sum, ticket) => sum + ticket.total_amount, 0) : null,
      openTickets,
    }
  })
}

export async function createTable(input: TableInput): Promise<Table> {
  const { name, floor_id = null, seats = 4, status = 'available', shape = 'square', sort_order = 0 } = input
  const row = {
    id: input.id ?? randomUUID(),
    name,
    floor_id,
    seats,
    status,
    shape,
    sort_order,
    ...(await findNewRowScope()),
  }
  return cacheWritten('tables', supabase.from('pos_tables').upsert(row).select().single())
}

export const updateTable = async (id: string, edit: Edit<Table>): Promise<Table> =>
  (await changeRecord('pos_tables', id, edit)).record as Table

export const updateTableStatus = (id: string, status: ManualTableStatus) =>
  updateTable(id, { loaded: {}, changed: { status } })

export async function deleteTable(id: string): Promise<true> {
  const own = { id, user_id: await requireUserId() }
  const { error } = await supabase
    .from('pos_tables')
    .update(stamped({ is_active: false }))
    .match(own)
  if (error) throw error
  await changeCopies('UPDATE pos_tables SET is_active = 0 WHERE id = ?', id)
  return true
}
