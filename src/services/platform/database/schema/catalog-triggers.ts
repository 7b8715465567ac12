import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

import { readColumns } from './table'

/** For each catalog table, the column with the id of the record to read again. */
const recordIds = {
  pos_items: 'id',
  pos_variations: 'item_id',
  pos_categories: 'id',
  pos_departments: 'id',
  pos_units: 'id',
  pos_discounts: 'id',
}

/** In copies of single rows a missing cost is 0. */
const valueOf = (row: string, column: string) =>
  column === 'cost_price' ? `ifnull(${row}.cost_price, 0)` : `${row}.${column}`

function triggersOf(table: string, recordId: string, columns: Iterable<string>): Map<string, string> {
  const watched = [...columns].filter((column) => column !== 'sync_status')
  const valuesOf = (row: string) => `(${watched.map((column) => valueOf(row, column)).join(', ')})`
  // Not "OR IGNORE": the statement that fires a trigger decides about conflicts, and an upsert would fail.
  const note = (rows: string) => `INSERT INTO catalog_touched (id)
    SELECT id FROM (${rows}) WHERE id NOT IN (SELECT id FROM catalog_touched)`
  const make = (event: string, condition: string, rows: string): [string, string] => {
    const name = `touch_${table}_${event.toLowerCase()}`
    const when = `NOT EXISTS (SELECT 1 FROM catalog_touched WHERE id = '') AND ${condition}`
    return [name, `CREATE TRIGGER ${name} AFTER ${event} ON ${table} WHEN ${when} BEGIN ${note(rows)}; END`]
  }
  const before = `SELECT OLD.${recordId} AS id`
  const after = `SELECT NEW.${recordId} AS id`
  return new Map([
    make('INSERT', 'NEW.is_active IS NOT 0', after),
    make('UPDATE', `${valuesOf('NEW')} IS NOT ${valuesOf('OLD')}`, `${before} UNION ${after}`),
    make('DELETE', 'true', before),
  ])
}

/**
 * Notes in "catalog_touched" which records of the catalog were changed on this device by anything but a catalog
 * refresh. The next refresh asks for them, changed or not. An empty id in the table means that a refresh is writing.
 */
export async function followCatalogWrites(database: SqliteConnection): Promise<void> {
  const present = await database.all<{ name: string; sql: string }>(
    `SELECT name, sql FROM sqlite_master WHERE type = 'trigger' AND name GLOB 'touch_pos_*'`,
  )
  const presentSql = new Map(present.map(({ name, sql }) => [name, sql]))
  const columns = await readColumns(database)
  for (const [table, recordId] of Object.entries(recordIds)) {
    for (const [name, sql] of triggersOf(table, recordId, columns.get(table) ?? [])) {
      if (presentSql.get(name) === sql) continue
      // The table has a new column, or its changes were not noted until now. Only a whole refresh can fill the gap.
      await database.exec(
        `DROP TRIGGER IF EXISTS ${name}; ${sql}; UPDATE catalog_generations SET read_to = NULL`,
      )
    }
  }
}
