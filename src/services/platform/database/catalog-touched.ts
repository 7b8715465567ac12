import type { SqliteConnection } from '../device/sqlite-driver'

// Ids of records that were changed on this device, and may differ from the backend's. Triggers note them
// (`schema/catalog-triggers.ts`).

/** A variation counts as a change of its item. */
export const recordIdOf = (row: { id: string; item_id?: unknown }): string => String(row.item_id ?? row.id)

export async function listTouchedRecords(database: SqliteConnection): Promise<string[]> {
  const rows = await database.all<{ id: string }>(`SELECT id FROM catalog_touched WHERE id <> ''`)
  return rows.map(({ id }) => id)
}

/** While a row with an empty id stands, the triggers note nothing. `setTouchedRecords` removes it. */
export const pauseTouching = (tx: SqliteConnection) => tx.run(`INSERT INTO catalog_touched (id) VALUES ('')`)

/** For a variation, its item is noted. */
export async function setTouchedRecords(tx: SqliteConnection, ids: Iterable<string>): Promise<void> {
  await tx.run('DELETE FROM catalog_touched')
  await tx.run(
    `INSERT INTO catalog_touched (id)
     SELECT DISTINCT ifnull((SELECT item_id FROM pos_variations WHERE id = value), value) FROM json_each(?)`,
    [JSON.stringify([...ids])],
  )
}
