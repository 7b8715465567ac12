import type { CatalogChanges, CatalogSnapshot } from '@/types/catalog-snapshot'

import type { SqliteConnection } from '../device/sqlite-driver'
import type { CatalogRow } from './catalog-mutations'
import type { CatalogTableName } from './catalog-tables'
import { recordIdOf } from './catalog-touched'

interface Count {
  /** The rows that a register shows. */
  all: number
  /** Those that the backend counts too. */
  comparable: number
}

type CatalogCounts = Record<CatalogTableName, Count>

const ownHere = 'user_id = owner AND location_id = place AND is_active = 1'

const shown: Record<CatalogTableName, string> = {
  pos_categories: `SELECT id, 1 AS is_own FROM scope, pos_categories WHERE ${ownHere}`,
  pos_departments: `SELECT id, 1 AS is_own FROM scope, pos_departments WHERE ${ownHere}`,
  pos_discounts: `SELECT id, 1 AS is_own FROM scope, pos_discounts WHERE ${ownHere}`,
  pos_items: `SELECT id, 1 AS is_own FROM scope, pos_items WHERE ${ownHere}`,
  pos_variations: `SELECT item_id AS id, 1 AS is_own FROM pos_variations
    WHERE is_active = 1 AND item_id IN (SELECT id FROM scope, pos_items WHERE ${ownHere})`,
  // System units are never deleted from the device, so they are not compared.
  pos_units: `SELECT id, is_system = 0 AS is_own FROM scope, pos_units
    WHERE is_active = 1 AND (is_system = 1 OR user_id = owner)`,
}

/** Counts the device's catalog. Records in `mayDiffer` may be other than the backend's, and are not compared. */
export async function countCatalog(
  tx: SqliteConnection,
  { userId, locationId }: Pick<CatalogSnapshot, 'userId' | 'locationId'>,
  mayDiffer: readonly string[],
): Promise<CatalogCounts> {
  const counts = {} as CatalogCounts
  for (const [table, rows] of Object.entries(shown) as [CatalogTableName, string][]) {
    const count = await tx.first<Count>(
      `WITH scope (owner, place) AS (VALUES (?, ?))
       SELECT count(*) AS "all",
         count(*) FILTER (WHERE is_own AND id NOT IN (SELECT value FROM json_each(?))) AS comparable
       FROM (${rows})`,
      [userId, locationId, JSON.stringify(mayDiffer)],
    )
    counts[table] = count!
  }
  return counts
}

/** Throws when the device has another number of rows than the backend after these changes. It has then missed one. */
export function refuseOtherCounts(
  fetched: Record<CatalogTableName, readonly CatalogRow[]>,
  mayDiffer: readonly string[],
  counts: CatalogCounts,
  changes: CatalogChanges,
) {
  const leftOut = new Set(mayDiffer)
  for (const [table, { comparable }] of Object.entries(counts) as [CatalogTableName, Count][]) {
    const answered = fetched[table].filter((row) => leftOut.has(recordIdOf(row)) && !isOfSystem(row))
    const found = comparable + answered.length
    const expected = changes.counts[table]
    if (found !== expected) throw new Error(`${found} rows of ${table} where the backend has ${expected}`)
  }
}

const isOfSystem = (row: object) => 'is_system' in row && row.is_system === true
