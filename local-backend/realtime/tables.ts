/*
 * Finds out which tables are published for realtime, makes them queue their changes, and settles
 * which changes a caller may hear of. The preparation runs with platform rights and yields the
 * table records from which later SQL is built. The visibility check runs with the caller's own
 * rights instead, so Postgres decides.
 */
import type { BackendDatabase } from '../database'
import type { Claims } from '../tokens'
import type { Row } from './filters'

/** A table whose changes can be followed. */
export interface PublishedTable {
  /**
   * The oid of the table, which the hub writes to realtime.listened.
   */
  relation: number
  schema: string
  name: string
  /** Schema and name, quoted by Postgres. */
  sql: string
  columns: { name: string; type: string }[]
  key: string[]
  /** True when delete events can be filtered by the whole old row, not only by its key. */
  has_full_identity: boolean
}

/** Reads the published tables, and adds the triggers that queue their changes. */
export async function preparePublishedTables(database: BackendDatabase): Promise<PublishedTable[]> {
  return database.asPlatform(async (tx) => {
    // `relreplident` is `f` for a table with full replica identity. System columns have numbers
    // below one and dropped columns stay in the catalog, so both are filtered out.
    const { rows } = await tx.query<PublishedTable>(`
      select c.oid as relation, schemaname as schema, tablename as name, c.relreplident = 'f' as has_full_identity,
        format('%I.%I', schemaname, tablename) as sql,
        (select json_agg(json_build_object('name', attname, 'type', typname) order by attnum)
         from pg_attribute join pg_type t on t.oid = atttypid
         where attrelid = c.oid and attnum > 0 and not attisdropped) as columns,
        (select json_agg(attname) from pg_attribute join pg_index on indrelid = attrelid and attnum = any(indkey)
         where attrelid = c.oid and indisprimary) as key
      from pg_publication_tables join pg_class c on c.oid = format('%I.%I', schemaname, tablename)::regclass
      where pubname = 'supabase_realtime'`)
    // Postgres allows no transition table on a trigger for several events, hence one trigger each.
    // They fire once per statement: an insert of 2500 rows calls the function once, with all rows
    // in `changed`.
    const triggers = rows.flatMap(({ sql }) =>
      [
        ['insert', 'new'],
        ['update', 'new'],
        ['delete', 'old'],
      ].map(
        ([event, rowsOf]) => `
          create or replace trigger realtime_${event} after ${event} on ${sql}
          referencing ${rowsOf} table as changed for each statement execute function realtime.log_changes();`,
      ),
    )
    // Clears what an earlier run left behind, as the hub starts without channels.
    await tx.exec(`truncate realtime.listened, realtime.changes; ${triggers.join('')}`)
    return rows
  })
}

export const keyOf = (table: PublishedTable, row: Row): Row =>
  Object.fromEntries(table.key.map((column) => [column, row[column]]))

/** The ids of the changes whose rows this caller may read. */
export async function listVisible(
  database: BackendDatabase,
  caller: Claims,
  table: PublishedTable,
  changes: { id: number; record: Row }[],
): Promise<number[]> {
  // The key is enough to find the stored row, so the rest of the record is not sent.
  const wanted = changes.map(({ id, record }) => ({ id, key: keyOf(table, record) }))
  // For the key a, b this gives `stored."a" = wanted."a" and stored."b" = wanted."b"`. The query
  // first converts the key to the column types of the table. A row deleted in the meantime is not
  // found, so its change is left out.
  const isSameRow = table.key.map((column) => `stored."${column}" = wanted."${column}"`).join(' and ')
  try {
    const { rows } = await database.asCaller(caller, (tx) =>
      tx.query<{ id: number }>(
        `select change.id from jsonb_to_recordset($1) as change(id bigint, key jsonb),
           jsonb_populate_record(null::${table.sql}, key) as wanted
         where exists (select from ${table.sql} as stored where ${isSameRow})`,
        [wanted],
      ),
    )
    return rows.map((row) => row.id)
  } catch (error) {
    // 42501 means insufficient privilege. A caller who may not read the table sees no changes,
    // while other errors are passed on.
    if ((error as { code?: string }).code === '42501') return []
    throw error
  }
}
