import type { CatalogCommitResult, CatalogGeneration, CatalogSnapshot } from '@/types/catalog-snapshot'

import type { SqliteConnection } from '../device/sqlite-driver'
import {
  type CatalogRow,
  editedIds,
  mergePendingCatalogMutation,
  type PendingMutations,
  settlePendingMutations,
} from './catalog-mutations'
import { type CatalogTableName, catalogWriter } from './catalog-tables'
import { ensureDatabaseReady, getDatabase } from './engine'
import { givenRows, inChunks, insertValues, type Row } from './rows'
import { writeTransaction } from './transaction'

// What was committed last

const generationColumns: Record<keyof CatalogGeneration, string> = {
  userId: 'user_id',
  locationId: 'location_id',
  generation: 'generation',
  schemaVersion: 'schema_version',
  checksum: 'checksum',
  validatedAt: 'validated_at',
  itemCount: 'item_count',
  variationCount: 'variation_count',
  categoryCount: 'category_count',
  departmentCount: 'department_count',
  unitCount: 'unit_count',
  discountCount: 'discount_count',
}

async function writeGeneration(tx: SqliteConnection, generation: CatalogGeneration) {
  const fields = Object.keys(generationColumns) as (keyof CatalogGeneration)[]
  const values = fields.map((field) => generation[field])
  await tx.run('DELETE FROM catalog_generations WHERE location_id = ?', [generation.locationId])
  await insertValues(tx, 'catalog_generations', Object.values(generationColumns), [values])
}

/** Null when no catalog was ever committed for this owner and location. A failing read throws. */
export async function getCatalogGeneration(
  userId: string,
  locationId: string,
): Promise<CatalogGeneration | null> {
  await ensureDatabaseReady()
  const columns = Object.entries(generationColumns).map(([field, column]) => `${column} AS ${field}`)
  const found = await getDatabase()?.first<CatalogGeneration>(
    `SELECT ${columns.join(', ')} FROM catalog_generations WHERE user_id = ? AND location_id = ?`,
    [userId, locationId],
  )
  return found ?? null
}

// The commit

/**
 * Replaces the device's catalog of one location by the fetched one, all or nothing. Edits that still wait in the
 * outbox keep their say; what the snapshot no longer holds becomes inactive.
 */
export async function commitCatalogSnapshot(snapshot: CatalogSnapshot): Promise<CatalogCommitResult> {
  const database = (await ensureDatabaseReady()) && getDatabase()
  if (!database) throw new Error('SQLite is unavailable for catalog commit')
  const isRefresh = await getCatalogGeneration(snapshot.userId, snapshot.locationId)
  const changed = isRefresh && (await findChangedIds(database, snapshot))
  return writeTransaction((tx) => commit(tx, snapshot, changed, new Date()))
}

const rowsOf = (snapshot: CatalogSnapshot): Record<CatalogTableName, readonly CatalogRow[]> => ({
  pos_categories: snapshot.categories,
  pos_departments: snapshot.departments,
  pos_units: snapshot.units,
  pos_discounts: snapshot.discounts,
  pos_items: snapshot.items,
  pos_variations: snapshot.items.flatMap(({ id, variations = [] }) =>
    variations.map((variation) => (variation.item_id === id ? variation : { ...variation, item_id: id })),
  ),
})

/**
 * The fetched rows that this device holds otherwise or not at all. Most refreshes bring little new: finding that out
 * before the transaction spares a sale made meanwhile the wait for a whole catalog.
 */
async function findChangedIds(database: SqliteConnection, snapshot: CatalogSnapshot): Promise<Set<string>> {
  const changed = new Set<string>()
  for (const [name, rows] of Object.entries(rowsOf(snapshot))) {
    const { columns, updated, valuesOf } = catalogWriter(name as CatalogTableName, snapshot.locationId)
    const given = (column: string) => `row ->> ${columns.indexOf(column)}`
    const sql = `${givenRows}
      SELECT ${given('id')} AS id FROM given LEFT JOIN ${name} AS local ON local.id = ${given('id')}
      WHERE (${updated.map((column) => `local.${column}`).join(', ')}) IS NOT (${updated.map(given).join(', ')})`
    for (const some of inChunks(rows)) {
      const values = some.map((row) => valuesOf(row as object as Row))
      for (const { id } of await database.all<{ id: string }>(sql, [JSON.stringify(values)])) changed.add(id)
    }
  }
  return changed
}

/** Lays the waiting edits over the fetched rows. */
function mergeSnapshot(fetched: CatalogSnapshot, pending: PendingMutations): CatalogSnapshot {
  if (pending.size === 0) return fetched
  const merge = <Fetched extends CatalogRow>(table: CatalogTableName, rows: Fetched[]): Fetched[] => {
    const edited = editedIds(table, pending)
    return rows.flatMap((row) =>
      edited.has(row.id) ? (mergePendingCatalogMutation(table, row, pending) ?? []) : [row],
    )
  }
  const editedVariations = editedIds('pos_variations', pending)
  return {
    ...fetched,
    categories: merge('pos_categories', fetched.categories),
    departments: merge('pos_departments', fetched.departments),
    units: merge('pos_units', fetched.units),
    discounts: merge('pos_discounts', fetched.discounts),
    items: merge('pos_items', fetched.items).map((item) =>
      item.variations?.some((variation) => editedVariations.has(variation.id))
        ? { ...item, variations: merge('pos_variations', item.variations) }
        : item,
    ),
  }
}

/** Without a set of changed rows, all are written. */
async function commit(
  tx: SqliteConnection,
  fetched: CatalogSnapshot,
  changed: ReadonlySet<string> | null,
  now: Date,
): Promise<CatalogCommitResult> {
  const { userId, locationId } = fetched
  const pending = await settlePendingMutations(tx, rowsOf(fetched))
  const snapshot = mergeSnapshot(fetched, pending)
  const rows = rowsOf(snapshot)

  const here = 'user_id = ? AND location_id = ?'
  const scopes: Record<CatalogTableName, [where: string, values: string[]]> = {
    pos_categories: [here, [userId, locationId]],
    pos_departments: [here, [userId, locationId]],
    pos_units: ['user_id = ? AND is_system = 0', [userId]],
    pos_discounts: [here, [userId, locationId]],
    pos_items: [here, [userId, locationId]],
    pos_variations: [`EXISTS (SELECT 1 FROM pos_items WHERE id = item_id AND ${here})`, [userId, locationId]],
  }
  for (const table of Object.keys(scopes) as CatalogTableName[]) {
    const edited = editedIds(table, pending)
    const { columns, onConflict, valuesOf } = catalogWriter(table, locationId)
    const written = rows[table].filter(({ id }) => !changed || changed.has(id) || edited.has(id))
    for (const some of inChunks(written)) {
      const values = some.map((row) => valuesOf(row as object as Row))
      await insertValues(tx, table, columns, values, onConflict)
    }
    const kept = new Set([...rows[table].map(({ id }) => id), ...edited])
    await deactivateOthers(tx, table, kept, ...scopes[table])
  }

  const generation: CatalogGeneration = {
    userId,
    locationId,
    generation: snapshot.generation,
    schemaVersion: snapshot.schemaVersion,
    checksum: snapshot.checksum,
    validatedAt: now.toISOString(),
    itemCount: rows.pos_items.length,
    variationCount: rows.pos_variations.length,
    categoryCount: rows.pos_categories.length,
    departmentCount: rows.pos_departments.length,
    unitCount: rows.pos_units.length,
    discountCount: rows.pos_discounts.length,
  }
  await writeGeneration(tx, generation)
  return { generation, snapshot }
}

/** Comparing the ids here takes a third of the time that SQLite takes for it. */
async function deactivateOthers(
  tx: SqliteConnection,
  table: CatalogTableName,
  kept: ReadonlySet<string>,
  where: string,
  values: string[],
) {
  const local = await tx.first<{ ids: string }>(
    `SELECT json_group_array(id) AS ids FROM ${table}
     WHERE ${where} AND (is_active, sync_status) IS NOT (0, 'synced')`,
    values,
  )
  const others = (JSON.parse(local?.ids ?? '[]') as string[]).filter((id) => !kept.has(id))
  if (others.length === 0) return
  await tx.run(
    `UPDATE ${table} SET is_active = 0, sync_status = 'synced' WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(others)],
  )
}
