import type { PGlite } from '@electric-sql/pglite'

import { createTables } from '@/services/platform/database/schema'
import { connect } from '@/services/platform/device/sqlite-connection'
import { openHandle } from '@/services/platform/device/sqlite.node'

import { createDatabase } from '@test/database'

/** Columns that only the device has: the state of sending, and names to show a ticket without other tables. */
const ONLY_HERE: Record<string, string[]> = {
  payments: [
    'sync_attempts',
    'last_sync_error',
    'last_sync_attempt_at',
    'missing_links',
    'sale_id',
    'line_count',
  ],
  payment_items: ['sync_attempts', 'last_sync_error', 'last_sync_attempt_at', 'metadata'],
  inventory_movements: [
    'sync_attempts',
    'last_sync_error',
    'last_sync_attempt_at',
    'sequence',
    'happened_at',
  ],
  pos_items: ['variations'],
  saved_order_items: ['item_name', 'variation_name', 'department_id', 'department_name'],
  cached_saved_orders: [
    'customer_name',
    'customer_phone',
    'customer_email',
    'created_by_name',
    'assigned_to_name',
    'completed_by_name',
    'voided_by_name',
  ],
  cached_saved_order_items: ['item_name', 'variation_name', 'department_id', 'department_name'],
  ticket_action_events: ['consumed_at', 'created_at'],
}
const ON_ANY_TABLE = ['sync_status', 'cached_at']

interface Column {
  table: string
  name: string
}

let backend: PGlite
beforeAll(async () => {
  backend = await createDatabase()
})
afterAll(() => backend.close())

async function listBackendTables(): Promise<Map<string, string[]>> {
  const { rows } = await backend.query<{ name: string; columns: string[] }>(`
    select relname as name, array_agg(attname::text) as columns
    from pg_attribute join pg_class on pg_class.oid = attrelid
    where relnamespace = 'public'::regnamespace and relkind = 'r' and attnum > 0 and not attisdropped
    group by relname`)
  return new Map(rows.map(({ name, columns }) => [name, columns]))
}

async function listDeviceColumns(): Promise<Column[]> {
  const device = connect(openHandle(':memory:'))
  await createTables(device)
  return device.all<Column>(`
    SELECT t.name AS "table", c.name FROM sqlite_master t JOIN pragma_table_info(t.name) c WHERE t.type = 'table'`)
}

test('a table of the device has the columns of the backend, and those that are named here', async () => {
  const there = await listBackendTables()
  const strays: Record<string, string[]> = {}
  for (const { table, name } of await listDeviceColumns()) {
    const columns = there.get(table.replace(/^cached_/, ''))
    if (!columns || columns.includes(name) || ON_ANY_TABLE.includes(name)) continue
    strays[table] = [...(strays[table] ?? []), name]
  }
  const sorted = (lists: Record<string, string[]>) =>
    Object.fromEntries(Object.entries(lists).map(([table, names]) => [table, [...names].sort()]))
  expect(sorted(strays)).toEqual(sorted(ONLY_HERE))
})
