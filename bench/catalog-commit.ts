/*
 * Compares the register's commit of a big catalog with the same records inserted into a second
 * database without the register. The first measurement writes into empty tables. The second finds
 * the catalog already there, so it has to run after the first.
 */
import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { type CatalogTableName, catalogWriter } from '@/services/platform/database/catalog-tables'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import type { Row } from '@/services/platform/database/rows'

import { aBigSnapshot } from '../test/catalog'
import { bareInsert, openBareDatabase } from './database'
import { measure } from './measure'

export async function measureCatalogCommit() {
  const bare = await openBareDatabase()
  const snapshot = aBigSnapshot()
  const rows: [CatalogTableName, object[]][] = [
    ['pos_categories', snapshot.categories],
    ['pos_items', snapshot.items],
    ['pos_variations', snapshot.items.flatMap((item) => item.variations ?? [])],
  ]
  // Both start from the fetched records.
  const inserts = rows.map(([table, list]) => {
    const { columns, valuesOf } = catalogWriter(table, snapshot.locationId)
    return { statement: bareInsert(bare, table, columns), list: list as Row[], valuesOf }
  })
  // One transaction spans all three tables, so the baseline pays for a single commit and not for
  // one per row.
  const insertBare = bare.transaction(() => {
    for (const { statement, list, valuesOf } of inserts) {
      for (const row of list) statement.run(valuesOf(row))
    }
  })
  const baseline = { name: 'bare inserts', work: () => insertBare() }
  const empty = async () => {
    for (const [table] of rows) {
      bare.exec(`DELETE FROM ${table}`)
      await safeExecuteQuery(`DELETE FROM ${table}`)
    }
    // Emptied in the register's file only, because the bare inserts put nothing into this table.
    await safeExecuteQuery('DELETE FROM catalog_generations')
  }
  const commit = async () => void (await commitCatalogSnapshot(snapshot))

  const size = '10,000 items, 15,000 variations, 300 categories'
  await measure({ name: `Commit a catalog of ${size}`, work: commit, baseline, prepare: empty, aim: 2 })
  await measure({
    name: 'Commit it again unchanged',
    work: commit,
    baseline,
    // Only the bare tables are emptied. The register's keep what the last timed commit above
    // wrote, which makes this commit a repeat.
    prepare: () => rows.forEach(([table]) => bare.exec(`DELETE FROM ${table}`)),
    aim: 2,
  })
  bare.close()
}
