import type { SqliteConnection } from '../device/sqlite-driver'

// Records that this device may hold otherwise than the backend; triggers note them (schema/catalog-triggers.ts)

/** A variation is read with its item. */
export const recordIdOf = (row: { id: string; item_id?: unknown }): string => String(row.item_id ?? row.id)

export async function listTouchedRecords(database: SqliteConnection): Promise<string[]> {
  const rows = await database.all<{ id: string }>(`SELECT id FROM catalog_touched WHERE id <> ''`)
  return rows.map(({ id }) => id)
}

/** From here on, to the end of the transaction or to `setTouchedRecords`, nothing is noted. */
export const pauseTouching = (tx: SqliteConnection) => tx.run(`INSERT INTO catalog_touched (id) VALUES ('')`)

/** Of variations, the items are noted. */
export async function setTouchedRecords(tx: SqliteConnection, ids: Iterable<string>): Promise<void> {
  await tx.run('DELETE FROM catalog_touched')
  await tx.run(
    `INSERT INTO catalog_touched (id)
     SELECT DISTINCT ifnull((SELECT item_id FROM pos_variations WHERE id = value), value) FROM json_each(?)`,
    [JSON.stringify([...ids])],
  )
}
