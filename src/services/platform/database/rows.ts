import type { SqliteConnection } from '../device/sqlite-driver'
import { readColumns } from '@/services/platform/database/schema/table'

export type Row = Record<string, unknown>

/** The screen can react between two statements. */
const rowsPerStatement = 500

export function* inChunks<Item>(items: readonly Item[]): Generator<Item[]> {
  for (let start = 0; start < items.length; start += rowsPerStatement) {
    yield items.slice(start, start + rowsPerStatement)
  }
}

/**
 * Begins a statement that reads many rows from one parameter, the JSON text of a list of lists. JSONB takes half the
 * time, since the text is not parsed again for every column.
 */
export const jsonRows = 'WITH sent AS MATERIALIZED (SELECT jsonb(value) AS row FROM json_each(?))'

let tableColumns: Map<string, Set<string>> | undefined

export async function columnsOf(tx: SqliteConnection, table: string): Promise<Set<string>> {
  tableColumns ??= await readColumns(tx)
  const columns = tableColumns.get(table)
  if (!columns) throw new Error(`There is no local table ${table}`)
  return columns
}

/** The fields that have a value and a column here. Records also have fields that only the backend stores. */
async function storedFields(tx: SqliteConnection, table: string, row: object): Promise<string[]> {
  const columns = await columnsOf(tx, table)
  return Object.entries(row).flatMap(([field, value]) =>
    value !== undefined && columns.has(field) ? [field] : [],
  )
}

/** Writes many rows with few statements, because each is a call to the platform. */
export async function insertValues(
  tx: SqliteConnection,
  table: string,
  columns: readonly string[],
  rows: readonly (readonly unknown[])[],
  onConflict = '',
): Promise<void> {
  const sql = `${jsonRows}
    INSERT INTO ${table} (${columns.join(', ')})
    SELECT ${columns.map((_, index) => `row ->> ${index}`).join(', ')} FROM sent WHERE true ${onConflict}`
  for (const some of inChunks(rows)) await tx.run(sql, [JSON.stringify(some)])
}

/** A field that is undefined gets its column's default. */
export async function insertRows(
  tx: SqliteConnection,
  table: string,
  rows: readonly object[],
  onConflict?: string,
): Promise<void> {
  const alike = new Map<string, { fields: string[]; values: unknown[][] }>()
  for (const row of rows) {
    const fields = await storedFields(tx, table, row)
    const group = alike.get(fields.join()) ?? { fields, values: [] }
    group.values.push(fields.map((field) => (row as Row)[field]))
    alike.set(fields.join(), group)
  }
  for (const { fields, values } of alike.values()) await insertValues(tx, table, fields, values, onConflict)
}

/** The number of rows that had the id. */
export async function updateRow(
  tx: SqliteConnection,
  table: string,
  id: string | number,
  changes: object,
): Promise<number> {
  const fields = await storedFields(tx, table, changes)
  if (fields.length === 0) return 0
  const { changes: count } = await tx.run(
    `UPDATE ${table} SET ${fields.map((field) => `${field} = ?`).join(', ')} WHERE id = ?`,
    [...fields.map((field) => (changes as Row)[field]), id],
  )
  return count
}

/** The number of rows that had the id. */
export async function deleteRow(tx: SqliteConnection, table: string, id: string | number): Promise<number> {
  await columnsOf(tx, table)
  return (await tx.run(`DELETE FROM ${table} WHERE id = ?`, [id])).changes
}
