import { asSqlBoolean } from './engine'
import type { Row } from './rows'
import { catalogTables as declaredTables } from './schema/catalog'

interface CatalogTable {
  columns: string[]
  /** Each with its default. */
  flags: Record<string, boolean>
  order: string
}

const byName = 'name COLLATE NOCASE, name, id'

/** The order on the screen, however the backend sorts. */
const orders = {
  pos_categories: byName,
  pos_departments: byName,
  pos_units: `category COLLATE NOCASE, ${byName}`,
  pos_discounts: 'created_at DESC, id',
  pos_items: byName,
  pos_variations: 'created_at, id',
}

export type CatalogTableName = keyof typeof orders

/** Columns that only the device has. */
const ownColumns = ['sync_status', 'variations']

/** All columns of the device's table come from the backend. Those with a default of 0 or 1 are flags. */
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

/** Which parts of the backend's catalog the device stores. */
export const catalogTables = Object.fromEntries(
  Object.keys(orders).map((table) => [table, describe(table as CatalogTableName)]),
) as Record<CatalogTableName, CatalogTable>

const neverUpdated = ['id', 'user_id', 'created_at']

/** How to write fetched rows over the device's. `valuesOf` returns a row's values in the order of `columns`. */
export function catalogWriter(table: CatalogTableName, locationId: string) {
  const { columns, flags } = catalogTables[table]
  const flagNames = Object.keys(flags)
  const all = [...columns, ...flagNames, 'sync_status']
  const updated = all.filter((column) => !neverUpdated.includes(column))
  const missing: Row = { stock_quantity: 0 }
  // A row belongs to the location for which it was fetched, whatever it says itself. Units have no location.
  const fixed: Row = table === 'pos_units' ? {} : { location_id: locationId }
  return {
    columns: all,
    updated,
    onConflict: `ON CONFLICT (id) DO UPDATE SET ${updated.map((one) => `${one} = excluded.${one}`).join(', ')}`,
    valuesOf: (row: Row) => [
      ...columns.map((column) => fixed[column] ?? row[column] ?? missing[column]),
      ...flagNames.map((flag) => asSqlBoolean(row[flag], flags[flag])),
      'synced',
    ],
  }
}
