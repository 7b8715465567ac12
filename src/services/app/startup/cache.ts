import { fromLocalRows } from '@/services/domain/shared/catalog-copies'
import { getCatalogGeneration } from '@/services/platform/database/catalog-commit'
import { type CatalogTableName, catalogTables } from '@/services/platform/database/catalog-tables'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { kvStorage, migrateLegacyStorageKeys } from '@/services/platform/kv-storage'
import type { CatalogItem, Category, Department, Discount, ItemVariation, Unit } from '@/types/catalog'
import {
  CATALOG_SNAPSHOT_SCHEMA_VERSION,
  type CatalogCommitResult,
  type CatalogGeneration,
} from '@/types/catalog-snapshot'

// Whether there is a catalog to start from

/** Its value is the time of the last successful online load of this user and location, in epoch ms. */
const manifestKey = (userId: string, locationId: string) =>
  `pos_startup_cache_manifest:${userId}:${locationId}`

export function writeStartupCacheManifest(userId: string, locationId: string): void {
  kvStorage.setString(manifestKey(userId, locationId), String(Date.now()))
}

/** Whether an online load of this user and location has once succeeded on this device. */
export async function hasValidatedStartupCache(userId: string, locationId?: string | null): Promise<boolean> {
  if (!locationId) return false
  if (await getCatalogGeneration(userId, locationId)) return true
  const key = manifestKey(userId, locationId)
  await migrateLegacyStorageKeys([key])
  return Boolean(kvStorage.getString(key))
}

// The catalog itself

/** Reads rows in display order, as one JSON text: row by row, a big catalog takes half as long again. */
async function readRows<Row>(table: CatalogTableName, where: string, values: string[]) {
  const { columns, flags, order } = catalogTables[table]
  const fields = [...columns, ...Object.keys(flags), 'sync_status'].map(
    (column) => `'${column}', t.${column}`,
  )
  // Sorts the row ids before the JSON is made: sorting megabytes of text would take longer than making it.
  const [found] = await executeSelectQuery<{ rows: string }>(
    `SELECT json_group_array(json_object(${fields.join(', ')})) AS rows
     FROM (SELECT rowid AS place FROM ${table} WHERE ${where} ORDER BY ${order} LIMIT -1)
     CROSS JOIN ${table} AS t ON t.rowid = place`,
    values,
  )
  return fromLocalRows<Row>(table, JSON.parse(found?.rows ?? '[]'))
}

const shownHere = 'user_id = ? AND location_id = ? AND is_active = 1'

/** Reads all items, or those with these ids, in one query: a query for each item would be ten thousand. */
export async function readCachedItems(
  userId: string,
  locationId: string,
  ids?: readonly string[],
): Promise<CatalogItem[]> {
  const sold = shownHere + (ids ? ' AND id IN (SELECT value FROM json_each(?))' : '')
  const scope = [userId, locationId, ...(ids ? [JSON.stringify(ids)] : [])]
  const [items, variations] = await Promise.all([
    readRows<CatalogItem>('pos_items', sold, scope),
    readRows<ItemVariation>(
      'pos_variations',
      `is_active IS NOT 0 AND item_id IN (SELECT id FROM pos_items WHERE ${sold})`,
      scope,
    ),
  ])
  const variationsOf = new Map(items.map(({ id }) => [id, [] as ItemVariation[]]))
  for (const variation of variations) variationsOf.get(variation.item_id)?.push(variation)
  for (const item of items) item.variations = variationsOf.get(item.id)
  return items
}

/** The ids of all items, in display order. */
export async function listItemOrder(userId: string, locationId: string): Promise<string[]> {
  const [found] = await executeSelectQuery<{ ids: string }>(
    `SELECT json_group_array(id) AS ids
     FROM (SELECT id FROM pos_items WHERE ${shownHere} ORDER BY ${catalogTables.pos_items.order} LIMIT -1)`,
    [userId, locationId],
  )
  return JSON.parse(found?.ids ?? '[]')
}

/** All lists but the items. */
export async function readCachedLists(userId: string, locationId: string) {
  const scope = [userId, locationId]
  const [categories, departments, units, discounts] = await Promise.all([
    readRows<Category>('pos_categories', shownHere, scope),
    readRows<Department>('pos_departments', shownHere, scope),
    readRows<Unit>('pos_units', 'is_active = 1 AND (is_system = 1 OR user_id = ?)', [userId]),
    readRows<Discount>('pos_discounts', shownHere, scope),
  ])
  return { categories, departments, units, discounts }
}

/** For a catalog that no online load has confirmed: it counts as old, so the next refresh renews it. */
const unconfirmed = { generation: '', checksum: '', validatedAt: new Date(1).toISOString() }

/** The catalog on this device, including edits that wait for the backend. */
export async function readCachedCatalog(userId: string, locationId: string): Promise<CatalogCommitResult> {
  const [committed, lists, items] = await Promise.all([
    getCatalogGeneration(userId, locationId),
    readCachedLists(userId, locationId),
    readCachedItems(userId, locationId),
  ])
  const { categories, departments, units, discounts } = lists
  const generation: CatalogGeneration = {
    userId,
    locationId,
    schemaVersion: CATALOG_SNAPSHOT_SCHEMA_VERSION,
    ...(committed ?? unconfirmed),
    itemCount: items.length,
    variationCount: items.reduce((sum, { variations = [] }) => sum + variations.length, 0),
    categoryCount: categories.length,
    departmentCount: departments.length,
    unitCount: units.length,
    discountCount: discounts.length,
  }
  const { validatedAt: fetchedAt } = generation
  return {
    generation,
    snapshot: { ...generation, fetchedAt, ...lists, items },
  }
}
