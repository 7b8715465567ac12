/*
 * Reads the SQL files of both folders and brings a database up to date with them. The table
 * `supabase_migrations.schema_migrations` records the names already applied, and `migrate` skips
 * those. A file is known by its name alone, so editing one that was applied has no effect on that
 * database.
 */
import { readFile, readdir } from 'node:fs/promises'
import path from 'node:path'

import type { PGlite } from '@electric-sql/pglite'

/** The platform's own schemas come first. Like migrations, each is applied once, by name. */
const FOLDERS = [path.join(__dirname, 'sql'), path.join(__dirname, '../supabase/migrations')]

export interface Migration {
  name: string
  sql: string
}

async function readSqlFiles(folder: string): Promise<Migration[]> {
  // Names are sorted as text, which decides the order of application. `Promise.all` keeps that
  // order, whichever file is read first.
  const names = (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort()
  return Promise.all(
    names.map(async (name) => ({ name, sql: await readFile(path.join(folder, name), 'utf8') })),
  )
}

export const readMigrations = async (): Promise<Migration[]> =>
  (await Promise.all(FOLDERS.map(readSqlFiles))).flat()

/** The names of the migrations that the database has. */
export async function listApplied(pg: PGlite): Promise<string[]> {
  // Creating the table here lets a new database answer with an empty list instead of an error.
  await pg.exec(`
    create schema if not exists supabase_migrations;
    create table if not exists supabase_migrations.schema_migrations (version text primary key);
  `)
  const { rows } = await pg.query<{ version: string }>(
    'select version from supabase_migrations.schema_migrations',
  )
  return rows.map((row) => row.version)
}

/** Applies the migrations that the database does not have. */
export async function migrate(pg: PGlite, migrations: Migration[]) {
  const applied = new Set(await listApplied(pg))
  for (const { name, sql } of migrations) {
    if (applied.has(name)) continue
    try {
      // The SQL and its name are committed together. After a failure neither remains, earlier
      // migrations stay, and the next run starts again at this one.
      await pg.transaction(async (tx) => {
        await tx.exec(sql)
        await tx.query('insert into supabase_migrations.schema_migrations (version) values ($1)', [name])
      })
    } catch (error) {
      throw new Error(`Migration ${name} failed: ${(error as Error).message}`, { cause: error })
    }
  }
}
