import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

import { readColumns } from './table'

/** Of each catalog table, the column with the id of the record that is read anew with a row. */
const recordIds = {
  pos_items: 'id',
  pos_variations: 'item_id',
  pos_categories: 'id',
  pos_departments: 'id',
  pos_units: 'id',
  pos_discounts: 'id',
}

/** Copies of single rows have 0 for a cost that is missing. */
const valueOf = (row: string, column: string) =>
  column === 'cost_price' ? `ifnull(${row}.cost_price, 0)` : `${row}.${column}`

function triggersOf(table: string, recordId: string, columns: Iterable<string>): Map<string, string> {
  const kept = [...columns].filter((column) => column !== 'sync_status')
  const valuesOf = (row: string) => `(${kept.map((column) => valueOf(row, column)).join(', ')})`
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
 * Keeps in "catalog_touched" which records of the catalog were written here by anything but a catalog read: an edit, a
 * sale, a copy of a single answer. Whatever becomes of that, the next read asks for them. While an empty id stands there,
 * a catalog read is writing.
 */
export async function followCatalogWrites(database: SqliteConnection): Promise<void> {
  const present = await database.all<{ name: string; sql: string }>(
    `SELECT name, sql FROM sqlite_master WHERE type = 'trigger' AND name GLOB 'touch_pos_*'`,
  )
  const known = new Map(present.map(({ name, sql }) => [name, sql]))
  const columns = await readColumns(database)
  for (const [table, recordId] of Object.entries(recordIds)) {
    for (const [name, sql] of triggersOf(table, recordId, columns.get(table) ?? [])) {
      if (known.get(name) === sql) continue
      // The table has got a new column, or this file was not followed until now: only a whole read can fill the gap.
      await database.exec(
        `DROP TRIGGER IF EXISTS ${name}; ${sql}; UPDATE catalog_generations SET read_to = NULL`,
      )
    }
  }
}
