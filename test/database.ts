import type { PGlite } from '@electric-sql/pglite'

import { migrate, readMigrations, type Migration } from '../local-backend/migrations'

const { createPGlite } = globalThis as unknown as { createPGlite: () => Promise<PGlite> }

/** A database of the test's own, for what no request to the backend can do. Close it at the end. */
export async function createDatabase(migrations?: Migration[]): Promise<PGlite> {
  const pg = await createPGlite()
  await migrate(pg, migrations ?? (await readMigrations()))
  return pg
}
