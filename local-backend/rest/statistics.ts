import type { BackendDatabase } from '../database'

const ROWS_BETWEEN_LOOKS = 1000

/** Tables that have changed enough for a hosted database to analyse them again. */
const OUTDATED = `
  select quote_ident(relname) as name from pg_stat_user_tables
  where schemaname = 'public' and n_mod_since_analyze > 50 + n_live_tup / 10`

/**
 * The in-process Postgres never analyses its tables by itself. Without that, reading 1000 items with their variations
 * takes 900 ms instead of 60. Call it after every answer.
 */
export function createStatistics(database: BackendDatabase) {
  let rowsUntilLook = 0
  return async function note(rows: number) {
    rowsUntilLook -= 1 + rows
    if (rowsUntilLook > 0) return
    rowsUntilLook = ROWS_BETWEEN_LOOKS
    await database.asPlatform(async (tx) => {
      const { rows: outdated } = await tx.query<{ name: string }>(OUTDATED)
      if (outdated.length > 0) await tx.exec(`analyze ${outdated.map(({ name }) => name).join(', ')}`)
    })
  }
}
