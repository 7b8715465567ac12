import { asSqlBoolean } from './engine'
import type { Row } from './rows'

interface CatalogTable {
  columns: string[]
  /** With what a missing flag means. */
  flags: Record<string, boolean>
  /** The one order of showing, whatever the backend's collation is. */
  order: string
  /** Otherwise a row belongs to the location for which it was fetched, whatever it says itself. */
  keepsLocation?: boolean
}

const times = ['created_at', 'updated_at']
const byName = 'name COLLATE NOCASE, name, id'

/** What the device keeps of the backend's catalog. */
export const catalogTables = {
  pos_categories: {
    columns: [
      ...['id', 'name', 'description', 'parent_id', 'department_id', 'icon_name', 'tile_color'],
      ...['user_id', 'location_id', ...times],
    ],
    flags: { is_active: true },
    order: byName,
  },
  pos_departments: {
    columns: ['id', 'name', 'description', 'tile_color', 'user_id', 'location_id', ...times],
    flags: { is_active: true },
    order: byName,
  },
  pos_units: {
    columns: ['id', 'name', 'abbreviation', 'category', 'precision', 'user_id', 'location_id', ...times],
    flags: { is_system: false, is_active: true, track_stock: false },
    order: `category COLLATE NOCASE, ${byName}`,
    keepsLocation: true,
  },
  pos_discounts: {
    columns: ['id', 'name', 'type', 'amount', 'user_id', 'location_id', ...times],
    flags: { apply_after_tax: false, requires_passcode: false, is_active: true },
    order: 'created_at DESC, id',
  },
  pos_items: {
    columns: [
      ...['id', 'name', 'description', 'price', 'category_id', 'department_id', 'image_url', 'barcode'],
      ...['stock_keeping_unit', 'stock_quantity', 'unit_id', 'tile_color', 'recipe_id'],
      ...['user_id', 'location_id', ...times],
    ],
    flags: { is_active: true, track_stock: true, is_taxable: true, recipe_auto_deplete: false },
    order: byName,
  },
  pos_variations: {
    columns: [
      ...['id', 'item_id', 'name', 'price', 'stock_quantity', 'barcode', 'cost_price', 'cost_mode'],
      ...['sku', 'gtin', 'expiry_date', 'unit_id', 'recipe_id', ...times],
    ],
    flags: { is_default: false, is_active: true, track_stock: true },
    order: 'created_at, id',
  },
} satisfies Record<string, CatalogTable>

export type CatalogTableName = keyof typeof catalogTables

const neverUpdated = ['id', 'user_id', 'created_at']

/** How fetched rows are written over the device's copy; `valuesOf` gives a row's values in the order of `columns`. */
export function catalogWriter(table: CatalogTableName, locationId: string) {
  const { columns, flags, keepsLocation }: CatalogTable = catalogTables[table]
  const flagNames = Object.keys(flags)
  const all = [...columns, ...flagNames, 'sync_status']
  const updated = all.filter((column) => !neverUpdated.includes(column))
  const missing: Row = { stock_quantity: 0 }
  const given: Row = keepsLocation ? {} : { location_id: locationId }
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
