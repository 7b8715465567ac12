import { allTables } from '@/services/platform/database/schema'
import { isAddable, type Table } from '@/services/platform/database/schema/table'

import type { Row } from '../rows'
import type { PageReader, StoredRow, StoredValue } from './pages'

// The pages that say what belongs to which table may be damaged. So a row's values have to tell its table.

/** The columns of each table in this file's order. Columns that were added later are last. */
function columnOrders(pages: readonly PageReader[]): Map<string, string[]> {
  const orders = new Map(allTables.map(({ name, columns }) => [name, Object.keys(columns)]))
  for (const readPage of pages) {
    for (const { values } of readPage()) {
      const [type, name, , , sql] = values
      const declared = orders.get(String(name))
      if (values.length !== 5 || type !== 'table' || !declared || typeof sql !== 'string') continue
      const found = sql
        .slice(sql.indexOf('(') + 1, sql.lastIndexOf(')'))
        .replace(/\([^()]*\)/g, '')
        .split(',')
        .map((column) => column.trim().split(/\s/)[0]!)
      if ([...found].sort().join() === [...declared].sort().join()) orders.set(String(name), found)
    }
  }
  return orders
}

function isPossible(column: string, declaration: string, value: StoredValue | undefined): boolean {
  if (value == null) return !/NOT NULL|TEXT PRIMARY KEY/.test(declaration)
  // SQLite also stores texts in columns for numbers, but not in those with a constraint or default.
  if (!declaration.startsWith('TEXT')) return typeof value === 'number' || !declaration.includes(' ')
  if (typeof value !== 'string') return false
  if (column === 'sync_status') return /^[a-z]+$/.test(value)
  return !column.endsWith('_at') || value === '' || !isNaN(Date.parse(value))
}

/** Null when the values do not fit the table. */
function toRow({ rowid, values }: StoredRow, { columns }: Table, order: string[]): Row | null {
  const isShort = order.slice(values.length).some((column) => !isAddable(columns[column]!))
  if (values.length > order.length || isShort) return null
  const row: Row = {}
  for (const [index, column] of order.entries()) {
    const value = columns[column] === 'INTEGER PRIMARY KEY' ? rowid : values[index]
    if (index < values.length && !isPossible(column, columns[column]!, value)) return null
    row[column] = value
  }
  return row
}

/** Reads the rows as rows of this table. The score says how well they fit. */
function readAs(table: Table, order: string[], page: readonly StoredRow[]) {
  const rows = page.flatMap((stored): [number, Row][] => {
    const row = toRow(stored, table, order)
    return row ? [[stored.rowid, row]] : []
  })
  // Rows from before the last columns were added are shorter, but rare.
  const isWhole = page.some(({ values }) => values.length === order.length)
  return { name: table.name, rows, score: rows.length && rows.length + (isWhole ? 0.5 : 0) }
}

/** The needed rows of each table, in the order in which they were written. */
export function sortIntoTables(
  pages: readonly PageReader[],
  isNeeded: (table: string, row: Row) => boolean,
): Map<string, Row[]> {
  const orders = columnOrders(pages)
  const found = new Map(allTables.map(({ name }) => [name, new Map<number, Row | null>()]))
  for (const readPage of pages) {
    const page = readPage()
    const guesses = allTables.map((table) => readAs(table, orders.get(table.name)!, page))
    const { name, rows, score } = guesses.reduce((best, guess) => (guess.score > best.score ? guess : best))
    if (score === 0) continue
    // A row that is not needed is noted too, so that an older version of it on another page does not count.
    for (const [rowid, row] of rows) found.get(name)!.set(rowid, isNeeded(name, row) ? row : null)
  }
  return new Map(
    [...found].map(([name, rows]) => [
      name,
      [...rows].sort(([a], [b]) => a - b).flatMap(([, row]) => (row ? [row] : [])),
    ]),
  )
}
