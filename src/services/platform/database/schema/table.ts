import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { logStatement } from '@/services/platform/database/log-statement'

export interface Table {
  name: string
  /** In the order of a new file. */
  columns: Record<string, string>
  indexes?: Record<string, string>
  /** Only so many of the newest rows stay, whoever writes them. A file keeps the number that it was first given. */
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

/** Whether a file that lacks the column can be given it. */
export const isAddable = (declaration: string): boolean =>
  !/PRIMARY KEY|NOT NULL(?!.* DEFAULT )/.test(declaration)

/** Adds what is missing; what is there stays as it is. */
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
