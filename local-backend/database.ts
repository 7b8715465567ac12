import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, readdir, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'

import { PGlite, type Transaction } from '@electric-sql/pglite'

import type { Claims } from './tokens'

const ROOT = path.join(__dirname, '..')
const MIGRATIONS = path.join(ROOT, 'supabase/migrations')
const PLATFORM = path.join(__dirname, 'sql')
const CACHE = path.join(ROOT, 'node_modules/.cache/local-backend')

export interface BackendDatabase {
  /** One request: one transaction, as the role and with the claims of its sender, so row rules hold. */
  asCaller<T>(claims: Claims, work: (tx: Transaction) => Promise<T>): Promise<T>
  /** The platform's own work (accounts, files, change feeds), past every row rule. */
  asPlatform<T>(work: (tx: Transaction) => Promise<T>): Promise<T>
  /** Postgres notifications; they arrive after the commit that sent them. */
  listen(channel: string, callback: (payload: string) => void): Promise<() => Promise<void>>
  close(): Promise<void>
}

interface SqlFile {
  name: string
  sql: string
}

async function readSqlFiles(folder: string): Promise<SqlFile[]> {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort()
  return Promise.all(
    names.map(async (name) => ({ name, sql: await readFile(path.join(folder, name), 'utf8') })),
  )
}

async function migrate(pg: PGlite, migrations: SqlFile[]) {
  await pg.exec(`
    create schema if not exists supabase_migrations;
    create table if not exists supabase_migrations.schema_migrations (version text primary key);
  `)
  const { rows } = await pg.query<{ version: string }>(
    'select version from supabase_migrations.schema_migrations',
  )
  const applied = new Set(rows.map((row) => row.version))
  for (const { name, sql } of migrations) {
    if (applied.has(name)) continue
    try {
      await pg.transaction(async (tx) => {
        await tx.exec(sql)
        await tx.query('insert into supabase_migrations.schema_migrations (version) values ($1)', [name])
      })
    } catch (error) {
      throw new Error(`Migration ${name} failed: ${(error as Error).message}`, { cause: error })
    }
  }
}

/**
 * A database with the platform's schemas and all migrations. Making one takes several seconds, so it is kept
 * as a snapshot until one of its files changes.
 */
async function loadSnapshot(migrations: SqlFile[]): Promise<Blob> {
  const hash = createHash('sha256')
  for (const { name, sql } of migrations) hash.update(`${name}\n${sql}\n`)
  const file = path.join(CACHE, `${hash.digest('hex').slice(0, 16)}.tar`)
  if (existsSync(file)) return new Blob([new Uint8Array(await readFile(file))])

  const pg = await PGlite.create()
  await migrate(pg, migrations)
  const snapshot = await pg.dumpDataDir('none')
  await pg.close()
  await mkdir(CACHE, { recursive: true })
  // Several processes may make the same snapshot at once: each writes its own file, the last one stays.
  const draft = `${file}.${process.pid}`
  await writeFile(draft, new Uint8Array(await snapshot.arrayBuffer()))
  await rename(draft, file)
  return snapshot
}

/** Without a folder everything stays in memory and is gone when the process ends. */
export async function openDatabase(dataDir?: string): Promise<BackendDatabase> {
  // The platform's own schemas come first; like migrations they are applied once, by name.
  const migrations = (await Promise.all([PLATFORM, MIGRATIONS].map(readSqlFiles))).flat()
  const isNew = !dataDir || !existsSync(path.join(dataDir, 'PG_VERSION'))
  if (dataDir) await mkdir(dataDir, { recursive: true })
  const pg = await PGlite.create({
    dataDir,
    loadDataDir: isNew ? await loadSnapshot(migrations) : undefined,
  })
  if (!isNew) await migrate(pg, migrations)

  return {
    asCaller: (claims, work) =>
      pg.transaction(async (tx) => {
        await tx.query(`select set_config('request.jwt.claims', $1, true), set_config('role', $2, true)`, [
          JSON.stringify(claims),
          claims.role,
        ])
        return work(tx)
      }),
    asPlatform: (work) => pg.transaction(work),
    listen: (channel, callback) => pg.listen(channel, callback),
    close: () => pg.close(),
  }
}
