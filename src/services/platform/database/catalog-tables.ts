import { asSqlBoolean } from './engine'
import type { Row } from './rows'
import { catalogTables as declaredTables } from './schema/catalog'

interface CatalogTable {
  columns: string[]
  /** With what a missing flag means. */
  flags: Record<string, boolean>
  order: string
}

const byName = 'name COLLATE NOCASE, name, id'

/** The one order of showing, whatever the backend's collation is. */
const orders = {
  pos_categories: byName,
  pos_departments: byName,
  pos_units: `category COLLATE NOCASE, ${byName}`,
  pos_discounts: 'created_at DESC, id',
  pos_items: byName,
  pos_variations: 'created_at, id',
}

export type CatalogTableName = keyof typeof orders

/** The backend's rows have no such columns. */
const ownColumns = ['sync_status', 'variations']

/** All columns of the device's table are kept of the backend's rows; those that are 0 or 1 by default are flags. */
function describe(table: CatalogTableName): CatalogTable {
  const { columns: declared } = declaredTables.find(({ name }) => name === table)!
  const columns = Object.keys(declared).filter((column) => !ownColumns.includes(column))
  const isFlag = (column: string) => /^INTEGER DEFAULT [01]$/.test(declared[column]!)
  return {
    columns: columns.filter((column) => !isFlag(column)),
    flags: Object.fromEntries(
      columns.filter(isFlag).map((column) => [column, declared[column]!.endsWith('1')]),
    ),
    order: orders[table],
  }
}

/** What the device keeps of the backend's catalog. */
export const catalogTables = Object.fromEntries(
  Object.keys(orders).map((table) => [table, describe(table as CatalogTableName)]),
) as Record<CatalogTableName, CatalogTable>

const neverUpdated = ['id', 'user_id', 'created_at']

/** How fetched rows are written over the device's copy; `valuesOf` gives a row's values in the order of `columns`. */
export function catalogWriter(table: CatalogTableName, locationId: string) {
  const { columns, flags } = catalogTables[table]
  const flagNames = Object.keys(flags)
  const all = [...columns, ...flagNames, 'sync_status']
  const updated = all.filter((column) => !neverUpdated.includes(column))
  const missing: Row = { stock_quantity: 0 }
  // But for units, a row belongs to the location for which it was fetched, whatever it says itself.
  const given: Row = table === 'pos_units' ? {} : { location_id: locationId }
  return {
    columns: all,
    updated,
    onConflict: `ON CONFLICT (id) DO UPDATE SET ${updated.map((one) => `${one} = excluded.${one}`).join(', ')}`,
    valuesOf: (row: Row) => [
      ...columns.map((column) => given[column] ?? row[column] ?? missing[column]),
      ...flagNames.map((flag) => asSqlBoolean(row[flag], flags[flag])),
      'synced',
    ],
  }
}
