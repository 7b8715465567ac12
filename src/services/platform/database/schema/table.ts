import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { logStatement } from '@/services/platform/database/log-statement'

export interface Table {
  name: string
  /** Each with its declaration. */
  columns: Record<string, string>
  indexes?: Record<string, string>
  /** Older rows than this many are deleted. A later version cannot change the number for files that have it. */
  mostRows?: number
}

/** The column names of every table in the file. */
export async function readColumns(database: SqliteConnection): Promise<Map<string, Set<string>>> {
  const rows = await database.all<{ table: string; column: string }>(
    `SELECT t.name AS "table", c.name AS "column"
     FROM sqlite_master t JOIN pragma_table_info(t.name) c WHERE t.type = 'table'`,
  )
  const columns = new Map<string, Set<string>>()
  for (const row of rows) {
    columns.set(row.table, (columns.get(row.table) ?? new Set()).add(row.column))
  }
  return columns
}

/** Whether the column can be added to an existing table. */
export const isAddable = (declaration: string): boolean =>
  !/PRIMARY KEY|NOT NULL(?!.* DEFAULT )/.test(declaration)

/** Adds what is missing, and changes nothing that is there. */
export async function completeTable(database: SqliteConnection, table: Table, present?: Set<string>) {
  const { name, columns, indexes = {}, mostRows } = table
  if (!present) {
    const declarations = Object.entries(columns).map(([column, declaration]) => `${column} ${declaration}`)
    await database.exec(`CREATE TABLE IF NOT EXISTS ${name} (${declarations.join(', ')})`)
  }
  const missing = present ? Object.keys(columns).filter((one) => !present.has(one)) : []
  for (const column of missing) {
    try {
      await database.exec(`ALTER TABLE ${name} ADD COLUMN ${column} ${columns[column]}`)
      logStatement(`Added ${column} column to ${name} table`)
    } catch (error) {
      console.warn(`${column} column may already exist or error adding it:`, error)
    }
  }
  for (const [index, on] of Object.entries(indexes)) {
    await database.exec(`CREATE INDEX IF NOT EXISTS ${index} ON ${name} (${on})`)
  }
  if (mostRows) {
    await database.exec(
      `CREATE TRIGGER IF NOT EXISTS prune_${name} AFTER INSERT ON ${name}
       BEGIN DELETE FROM ${name} WHERE rowid <= NEW.rowid - ${mostRows}; END`,
    )
  }
}
