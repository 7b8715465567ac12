import type { SqliteConnection } from '../device/sqlite-driver'
import { type CatalogTableName, catalogTables } from './catalog-tables'

/**
 * The active ones of these rows, in the order of the device's own lists, so that nothing moves after a refresh.
 * SQLite sorts them, because JavaScript compares names differently.
 */
export async function sortAsShown<Row extends { id: string }>(
  database: SqliteConnection,
  table: CatalogTableName,
  rows: readonly Row[],
): Promise<Row[]> {
  const sorted = await database.first<{ ids: string }>(
    `SELECT json_group_array(id) AS ids FROM (
       SELECT id FROM ${table} WHERE is_active IS NOT 0 AND id IN (SELECT value FROM json_each(?))
       ORDER BY ${catalogTables[table].order} LIMIT -1
     )`,
    [JSON.stringify(rows.map(({ id }) => id))],
  )
  const byId = new Map(rows.map((row) => [row.id, row]))
  return (JSON.parse(sorted?.ids ?? '[]') as string[]).flatMap((id) => byId.get(id) ?? [])
}
