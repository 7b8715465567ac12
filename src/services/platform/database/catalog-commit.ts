import type { CatalogItem } from '@/types/catalog'
import type { CatalogCommitResult, CatalogGeneration, CatalogSnapshot } from '@/types/catalog-snapshot'

import type { SqliteConnection } from '../device/sqlite-driver'
import { countCatalog, refuseOtherCounts } from './catalog-counts'
import {
  type CatalogRow,
  editedIds,
  mergePendingCatalogMutation,
  type PendingMutations,
  settlePendingMutations,
} from './catalog-mutations'
import { sortAsShown } from './catalog-order'
import { type CatalogTableName, catalogWriter } from './catalog-tables'
import { listTouchedRecords, pauseTouching, recordIdOf, setTouchedRecords } from './catalog-touched'
import { ensureDatabaseReady, getDatabase } from './engine'
import { inChunks, insertValues, jsonRows, type Row } from './rows'
import { writeTransaction } from './transaction'

// What was committed last

const generationColumns: Record<keyof CatalogGeneration, string> = {
  userId: 'user_id',
  locationId: 'location_id',
  generation: 'generation',
  schemaVersion: 'schema_version',
  checksum: 'checksum',
  readTo: 'read_to',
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
  // Each commit clears the notes in `catalog_touched`. Another location would need them to read only its changes, so
  // its catalog will be read whole.
  await tx.run('UPDATE catalog_generations SET read_to = NULL')
  await insertValues(tx, 'catalog_generations', Object.values(generationColumns), [values])
}

/** Null when no catalog was ever committed for this owner and location. Throws when reading fails. */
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
 * Writes the fetched catalog of one location, or the fetched changes to it, all or nothing. Edits that wait in the
 * outbox still apply. What is no longer in the backend's catalog becomes inactive.
 */
export async function commitCatalogSnapshot(snapshot: CatalogSnapshot): Promise<CatalogCommitResult> {
  const database = (await ensureDatabaseReady()) && getDatabase()
  if (!database) throw new Error('SQLite is unavailable for catalog commit')
  const isRefresh = !snapshot.changes && (await getCatalogGeneration(snapshot.userId, snapshot.locationId))
  const changed = isRefresh ? await findChangedIds(database, snapshot) : null
  const committed = await writeTransaction((tx) => commit(tx, snapshot, changed, new Date()))
  return snapshot.changes
    ? committed
    : { ...committed, snapshot: await asShown(database, committed.snapshot) }
}

/** A variation may have been switched off on this device. */
function withActiveVariations(item: CatalogItem): CatalogItem {
  const variations = item.variations?.filter(({ is_active }) => is_active !== false)
  return variations?.length === item.variations?.length ? item : { ...item, variations }
}

const asShown = async (database: SqliteConnection, snapshot: CatalogSnapshot): Promise<CatalogSnapshot> => ({
  ...snapshot,
  categories: await sortAsShown(database, 'pos_categories', snapshot.categories),
  departments: await sortAsShown(database, 'pos_departments', snapshot.departments),
  items: (await sortAsShown(database, 'pos_items', snapshot.items)).map(withActiveVariations),
  units: await sortAsShown(database, 'pos_units', snapshot.units),
  discounts: await sortAsShown(database, 'pos_discounts', snapshot.discounts),
})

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
 * The fetched rows that differ from the device's. Few do at most refreshes. Finding them before the transaction means
 * that a sale need not wait while a whole catalog is written.
 */
async function findChangedIds(database: SqliteConnection, snapshot: CatalogSnapshot): Promise<Set<string>> {
  const changed = new Set<string>()
  for (const [name, rows] of Object.entries(rowsOf(snapshot))) {
    const { columns, updated, valuesOf } = catalogWriter(name as CatalogTableName, snapshot.locationId)
    const cell = (column: string) => `row ->> ${columns.indexOf(column)}`
    const sql = `${jsonRows}
      SELECT ${cell('id')} AS id FROM sent LEFT JOIN ${name} AS local ON local.id = ${cell('id')}
      WHERE (${updated.map((column) => `local.${column}`).join(', ')}) IS NOT (${updated.map(cell).join(', ')})`
    for (const some of inChunks(rows)) {
      const values = some.map((row) => valuesOf(row as object as Row))
      for (const { id } of await database.all<{ id: string }>(sql, [JSON.stringify(values)])) changed.add(id)
    }
  }
  return changed
}

/** Applies the waiting edits to the fetched rows. */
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

type Scope = [where: string, values: string[]]

/** Which of the device's rows the fetched ones replace. */
function scopesOf({ userId, locationId, items, changes }: CatalogSnapshot): Record<CatalogTableName, Scope> {
  const here = 'user_id = ? AND location_id = ?'
  const ofItemHere = `EXISTS (SELECT 1 FROM pos_items WHERE id = item_id AND ${here})`
  const among = (column: string, ids: readonly string[]): Scope =>
    changes ? [` AND ${column} IN (SELECT value FROM json_each(?))`, [JSON.stringify(ids)]] : ['', []]
  const [isGone, gone] = among('id', changes?.gone ?? [])
  const [isReplaced, replaced] = among('item_id', [...(changes?.gone ?? []), ...items.map(({ id }) => id)])
  return {
    pos_categories: [here + isGone, [userId, locationId, ...gone]],
    pos_departments: [here + isGone, [userId, locationId, ...gone]],
    pos_units: [`user_id = ? AND is_system = 0${isGone}`, [userId, ...gone]],
    pos_discounts: [here + isGone, [userId, locationId, ...gone]],
    pos_items: [here + isGone, [userId, locationId, ...gone]],
    pos_variations: [ofItemHere + isReplaced, [userId, locationId, ...replaced]],
  }
}

/**
 * The fetched records for which edits wait here. For a variation that is its item on the backend, as another register
 * may have moved it to another item.
 */
const listEditedRecords = (
  rows: Record<CatalogTableName, readonly CatalogRow[]>,
  pending: PendingMutations,
) =>
  Object.entries(rows).flatMap(([table, some]) => {
    const edited = editedIds(table as CatalogTableName, pending)
    return some.filter(({ id }) => edited.has(id)).map(recordIdOf)
  })

/** Without `changed`, all rows are written. */
async function commit(
  tx: SqliteConnection,
  fetched: CatalogSnapshot,
  changed: ReadonlySet<string> | null,
  now: Date,
): Promise<CatalogCommitResult> {
  const { userId, locationId, changes } = fetched
  if (changes) await refuseUnlessNext(tx, fetched, changes.since)
  const touched = new Set(await listTouchedRecords(tx))
  await pauseTouching(tx)
  const fetchedRows = rowsOf(fetched)
  const pending = await settlePendingMutations(tx, fetchedRows)
  const snapshot = mergeSnapshot(fetched, pending)
  const rows = rowsOf(snapshot)

  const scopes = scopesOf(fetched)
  for (const table of Object.keys(scopes) as CatalogTableName[]) {
    const edited = editedIds(table, pending)
    const { columns, onConflict, valuesOf } = catalogWriter(table, locationId)
    // This device may have changed a row since it was compared.
    const isChanged = (row: CatalogRow) =>
      !changed || changed.has(row.id) || edited.has(row.id) || touched.has(recordIdOf(row))
    for (const some of inChunks(rows[table].filter(isChanged))) {
      const values = some.map((row) => valuesOf(row as object as Row))
      await insertValues(tx, table, columns, values, onConflict)
    }
    const activeIds = new Set([...rows[table].map(({ id }) => id), ...edited])
    await deactivateOthers(tx, table, activeIds, ...scopes[table])
  }

  const asked = new Set(changes?.touchedIds ?? touched)
  const writtenSince = [...touched].filter((id) => !asked.has(id))
  const mayDiffer = changes ? [...asked, ...listEditedRecords(fetchedRows, pending)] : []
  const counts = changes && (await countCatalog(tx, fetched, mayDiffer))
  // The backend's counts say nothing about rows that were changed here meanwhile.
  if (counts && writtenSince.length === 0) refuseOtherCounts(fetchedRows, mayDiffer, counts, changes)
  const waiting = [...pending.keys()].map((key) => key.slice(key.indexOf(':') + 1))
  await setTouchedRecords(tx, [...writtenSince, ...waiting])

  const generation: CatalogGeneration = {
    userId,
    locationId,
    generation: snapshot.generation,
    schemaVersion: snapshot.schemaVersion,
    checksum: snapshot.checksum,
    readTo: snapshot.readTo ?? null,
    validatedAt: now.toISOString(),
    itemCount: counts?.pos_items.all ?? rows.pos_items.length,
    variationCount: counts?.pos_variations.all ?? rows.pos_variations.length,
    categoryCount: counts?.pos_categories.all ?? rows.pos_categories.length,
    departmentCount: counts?.pos_departments.all ?? rows.pos_departments.length,
    unitCount: counts?.pos_units.all ?? rows.pos_units.length,
    discountCount: counts?.pos_discounts.all ?? rows.pos_discounts.length,
  }
  await writeGeneration(tx, generation)
  return { generation, snapshot }
}

/** Changes continue one certain catalog: the one that was stored here when they were asked for. */
async function refuseUnlessNext(
  tx: SqliteConnection,
  { userId, locationId }: CatalogSnapshot,
  since: string,
) {
  const previous = await tx.first(
    'SELECT 1 FROM catalog_generations WHERE user_id = ? AND location_id = ? AND read_to = ?',
    [userId, locationId, since],
  )
  if (!previous) throw new Error('The catalog was read by somebody else meanwhile')
}

/** Comparing the ids in JavaScript takes a third of the time that SQLite needs. */
async function deactivateOthers(
  tx: SqliteConnection,
  table: CatalogTableName,
  activeIds: ReadonlySet<string>,
  where: string,
  values: string[],
) {
  const local = await tx.first<{ ids: string }>(
    `SELECT json_group_array(id) AS ids FROM ${table}
     WHERE ${where} AND (is_active, sync_status) IS NOT (0, 'synced')`,
    values,
  )
  const others = (JSON.parse(local?.ids ?? '[]') as string[]).filter((id) => !activeIds.has(id))
  if (others.length === 0) return
  await tx.run(
    `UPDATE ${table} SET is_active = 0, sync_status = 'synced' WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(others)],
  )
}
